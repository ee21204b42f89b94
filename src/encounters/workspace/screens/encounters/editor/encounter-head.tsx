/*
 * Draws the head of the visit: the way back, its number and its status, and on wider screens also
 * the animals, the client and the total. The number and the status come from the stored visit, but
 * the client and the animals from the form, so they follow what is being chosen. Going back runs
 * `leave` of the open visit, which asks first if something would be lost.
 */
import { ArrowLeft } from 'lucide-react';
import { useIsPhone } from '@/app/window-width.ts';
import { EncounterStatusBadge } from '@/encounters/domain/widgets/status-badge.tsx';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { buildAnimalIdentities } from '@/patients/model/animal-identity.ts';
import { AnimalIdentityStrip } from '@/patients/widgets/animal-identity/animal-identity-strip.tsx';
import { Button, IconButton } from '@/ui/index.ts';
import type { OpenEncounter } from './open-encounter.ts';
import './encounter-head.css';

/** Which visit this is, whom it is for, and what it comes to. */
export function EncounterHead({ open }: { open: OpenEncounter }) {
  const { encounter, form, animals, totals, leave } = open;
  const { animalIds, animalNames, clientName } = form.form;
  const isPhone = useIsPhone();
  // The placeholder is for display only: a name of mere spaces shows it too, while
  // buildAnimalIdentities still gets the name as it stands in the form.
  const client = clientName.trim() || 'Cliente não definido';
  return (
    <section className="encounter-head" aria-label="Cabeçalho operacional do atendimento">
      {isPhone ? (
        <IconButton icon={<ArrowLeft className="icon icon--20" />} label="Atendimentos" onClick={leave} />
      ) : (
        <>
          <Button tone="ghost" size="sm" icon={<ArrowLeft className="icon" />} onClick={leave}>
            Atendimentos
          </Button>
          <span className="muted" aria-hidden="true">
            ›
          </span>
        </>
      )}
      <h1>{encounter.encounterNumber.trim() || 'Rascunho de atendimento'}</h1>
      <EncounterStatusBadge status={encounter.status} />
      {!isPhone && (
        <>
          <div className="encounter-head__whom">
            {animalIds.length > 0 ? (
              <AnimalIdentityStrip
                animals={buildAnimalIdentities({ animalIds, animalNames, animals, clientName })}
                clientName={client}
              />
            ) : (
              client
            )}
          </div>
          <dl aria-label="Resumo financeiro do atendimento">
            <dt>Total</dt>
            <dd>{formatCurrencyBRL(totals.total)}</dd>
          </dl>
        </>
      )}
    </section>
  );
}
