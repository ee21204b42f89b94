/*
 * Lets the user pick the second entry of a merge from a searchable list, with the base client and
 * its counts shown above it. Only the search text is held here. The choice belongs to the parent,
 * which hears of it through onChoose and passes it back as chosen.
 */
import { useMemo, useState } from 'react';
import { joinPresent } from '@/lib/formats.ts';
import type { Client } from '@/patients/model/client.ts';
import { describeClient } from '@/patients/model/client-contact.ts';
import { offerClients, prepareClientSearch } from '@/patients/model/client-search.ts';
import { Button, InlineEmptyState, SearchInput } from '@/ui/index.ts';
import { type CountedClient, describeMergeImpact, nameOf } from './use-link-counts.ts';

interface MergeCandidatesProps {
  base: CountedClient;
  /**
   * May contain the base client, which is taken out below.
   */
  candidates: readonly Client[];
  /**
   * Compared by id, so a newer copy of the same client still shows as pressed.
   */
  chosen: Client | undefined;
  onChoose: (client: Client) => void;
}

export function MergeCandidates({ base, candidates, chosen, onChoose }: MergeCandidatesProps) {
  const [search, setSearch] = useState('');
  // The memo depends on the id rather than on the base object, so new counts for the same client
  // do not prepare the list again.
  const baseId = base.client.id;
  // Leaving out the base keeps a client from being merged with itself. Preparation is repeated
  // when the list or the base changes, not on each keystroke.
  const others = useMemo(
    () => prepareClientSearch(candidates.filter(({ id }) => id !== baseId)),
    [candidates, baseId],
  );
  const shown = offerClients(others, search);
  return (
    <>
      <section className="client-merge">
        <h3>Cadastro atual</h3>
        <p>
          {nameOf(base.client)} · {describeMergeImpact(base)}
        </p>
      </section>
      <section className="client-merge">
        <h3>Selecione o cadastro duplicado (mesmo dono)</h3>
        {/* In a dialog Enter confirms; whoever is still searching has confirmed nothing. */}
        <search onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}>
          <SearchInput
            value={search}
            onChange={setSearch}
            placeholder="Buscar por nome ou documento…"
            ariaLabel="Buscar cadastro duplicado"
          />
        </search>
        {shown.length === 0 && (
          <InlineEmptyState tone="info">Nenhum outro cadastro encontrado.</InlineEmptyState>
        )}
        <ul aria-label="Cadastros encontrados">
          {shown.map((client) => (
            <li key={client.id}>
              <Button
                size="sm"
                fullWidth
                aria-pressed={client.id === chosen?.id}
                onClick={() => onChoose(client)}
              >
                {joinPresent([nameOf(client), describeClient(client)])}
              </Button>
            </li>
          ))}
        </ul>
      </section>
    </>
  );
}
