/*
 * Renders form fields in typical states: required, in error, disabled, read-only, and with values
 * that can be edited. Controlled fields each have their own state, fed back through `value`, while
 * those with a `defaultValue` keep their text themselves. A second group shows the same vital sign
 * on one scale, with a measurement within the normal range and two above it. The owner search runs
 * over a short fixed list, and a chosen photo leads to a toast.
 */
import { useRef, useState } from 'react';
import { Button } from '../buttons/button.tsx';
import { CheckboxCard } from '../fields/checkbox-card.tsx';
import { Combobox } from '../fields/combobox.tsx';
import { DateField } from '../fields/date-field.tsx';
import { Field } from '../fields/field.tsx';
import { HiddenFileInput } from '../fields/hidden-file-input.tsx';
import { Input } from '../fields/input.tsx';
import { MoneyField } from '../fields/money-field.tsx';
import { SearchInput } from '../fields/search-input.tsx';
import { Select } from '../fields/select.tsx';
import { Textarea } from '../fields/textarea.tsx';
import { VitalSignField } from '../fields/vital-sign-field.tsx';
import { FormGrid } from '../layout/containers.tsx';
import { showToast } from '../toasts/toast-bus.ts';
import { Sample } from './sample.tsx';

/**
 * `as const` keeps the pairs as tuples; as plain `number[]` they wouldn't fit `ReferenceRange`. On
 * this scale the three samples stand at 42.9% (38), 67.9% (52) and 89.3% (64), and the normal band
 * ends at 60.7%. The tone doesn't follow from these numbers, so each sample passes its own.
 */
const HEART_RATE = { scale: [14, 70], normal: [24, 48] } as const;

const OWNERS = [
  { value: 'ana', name: 'Ana Paula Teles', town: 'Itabirito', detail: 'Itabirito · 312.884.906-11' },
  {
    value: 'haras',
    name: 'Haras Serra do Cipó Ltda',
    town: 'Santana do Riacho',
    detail: 'Santana do Riacho · 18.442.907/0001-63',
  },
];
/**
 * An empty search finds all owners, since each name includes the empty string. Case is ignored on
 * both sides, so "HARAS" and "haras" find the same entry; town and detail aren't searched.
 */
const findOwners = (search: string) =>
  OWNERS.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()));

export function FieldSamples() {
  const [search, setSearch] = useState('haras');
  // The id is the state, and name and town are looked up from it on each render, so they can't
  // drift away from the choice. An id that isn't in the list would leave the text empty.
  const [ownerId, setOwnerId] = useState('ana');
  const owner = OWNERS.find(({ value }) => value === ownerId);
  // Text in Brazilian notation, with a point for thousands and a comma for decimals, not a number.
  const [limit, setLimit] = useState('12.000,00');
  const [dueDate, setDueDate] = useState('2026-03-12');
  // Date and time joined by "T", the form `readTypedDate` returns when a time is wanted; `dueDate`
  // has the form without one.
  const [visitedAt, setVisitedAt] = useState('2026-03-12T07:30');
  const [hasWhatsApp, setHasWhatsApp] = useState(true);
  const [issuesInvoice, setIssuesInvoice] = useState(false);
  // Kept as text because `VitalSignField` reports what was typed without converting it. The ruler
  // beside it has its own fixed `measured`.
  const [rate, setRate] = useState('38');
  // Holds the file input, not the visible button, whose click is passed on to it to open the file
  // picker. It is null until the input is mounted, hence the `?.`.
  const picker = useRef<HTMLInputElement>(null);
  // The samples at 52 and 64 have a fixed `value` and a handler that does nothing, so React puts
  // the number back after typing. The first one can be edited.
  return (
    <>
      <Sample title="Campos">
        <FormGrid>
          <Input
            label="Nome / Razão social"
            required
            error="Informe o nome do cliente."
            helper="Como no documento"
          />
          <Input className="c3" label="CEP" defaultValue="35847-000" helper="Consultando CEP…" />
          <MoneyField className="c3" label="Limite de crédito (R$)" value={limit} onChange={setLimit} />
          <Select
            className="c3"
            label="Status"
            placeholder="Todos"
            defaultValue="ativo"
            options={[
              { value: 'ativo', label: 'Ativo' },
              { value: 'inativo', label: 'Inativo' },
            ]}
          />
          <DateField className="c3" label="Vencimento" value={dueDate} onChange={setDueDate} />
          <DateField className="c6" label="Data e hora" withTime value={visitedAt} onChange={setVisitedAt} />
          <Input className="c3" label="Número" value="Rascunho" disabled />
          <Input className="c3" label="Documento" value="09.118.276/0001-34" readOnly />
          <Field label="Busca rápida" htmlFor="sample-search">
            <SearchInput
              id="sample-search"
              value={search}
              onChange={setSearch}
              placeholder="Nome, documento, telefone ou cidade"
            />
          </Field>
          <Combobox
            label="Proprietário"
            text={owner?.name ?? ''}
            beside={owner?.town}
            chosen={ownerId}
            find={findOwners}
            onChoose={setOwnerId}
            nothingFound="Nenhum cliente encontrado."
          />
          <CheckboxCard className="c3" checked={hasWhatsApp} onChange={setHasWhatsApp}>
            WhatsApp
          </CheckboxCard>
          <CheckboxCard className="c3" checked={issuesInvoice} onChange={setIssuesInvoice}>
            Emitir NFS-e
          </CheckboxCard>
          <Input className="c3" label="Quantidade" type="number" defaultValue={40} />
          <Input className="c9" label="Nota fiscal (XML)" type="file" />
          <Textarea label="Notas internas" rows={2} defaultValue="Avisar o Seu Nivaldo antes de chegar." />
        </FormGrid>
        <div className="gallery__line" />
        <Button onClick={() => picker.current?.click()}>Escolher foto</Button>
        <HiddenFileInput
          triggerRef={picker}
          accept="image/*"
          onChange={(file) => showToast(`Foto: ${file.name}`)}
        />
      </Sample>
      <Sample title="Régua de referência">
        <FormGrid>
          <VitalSignField
            className="c4"
            label="FC (bpm)"
            value={rate}
            onChange={setRate}
            range={{ ...HEART_RATE, measured: 38 }}
          />
          <VitalSignField
            className="c4"
            label="FC (bpm)"
            value="52"
            onChange={() => {}}
            range={{ ...HEART_RATE, measured: 52, tone: 'warning' }}
          />
          <VitalSignField
            className="c4"
            label="FC (bpm)"
            value="64"
            onChange={() => {}}
            range={{ ...HEART_RATE, measured: 64, tone: 'danger' }}
          />
        </FormGrid>
      </Sample>
    </>
  );
}
