/*
 * Edits how an animal's bills are split by percentage among its owners, working on the rows held
 * in the animal form's state. With no rows there is just a button that starts the split; otherwise
 * each row gets a client picker and a percentage field, followed by a notice about a former owner
 * and a running total. The parts keep no copy of the rows: an edit goes up through a callback,
 * becomes a new array, is written to the form, and comes back down as props.
 */
import { useId } from 'react';
import { TextField } from '@/app/fields/text-field.tsx';
import { maskDecimalInput } from '@/lib/input-masks.ts';
import { roundTo } from '@/lib/values.ts';
import { clientDisplayName } from '@/patients/model/client.ts';
import {
  addOwnerShareRow,
  findFormerOwner,
  type OwnerShareRow,
  passShareOn,
  sumOwnerShareRows,
} from '@/patients/model/owner-share-rows.ts';
import { ActionBar, Button, Field, InlineEmptyState } from '@/ui/index.ts';
import { ClientSelect } from '../client-select.tsx';
import type { AnimalFormState } from './use-animal-form.ts';

/** Who shares the animal's bills. */
export function OwnerShareEditor({ form: state }: { form: AnimalFormState }) {
  const id = useId();
  const { ownerShares: rows, clientId } = state.form;
  // Replaces the whole list in the form. Callers pass a fresh array (`with`, `toSpliced` or a
  // model function) and leave `rows` itself untouched, since it is the state of the current
  // render.
  const update = (ownerShares: OwnerShareRow[]) => state.update({ ownerShares });
  // The animal's own client goes along, so the model function can take it into account when it
  // builds the new row.
  const add = () => update(addOwnerShareRow(rows, clientId));

  // Removing the last row leads back here, so an empty list is the state of an undivided bill.
  if (rows.length === 0) {
    return (
      <Field
        className="c12"
        label="Cobrança dividida"
        htmlFor={id}
        helper="Use quando o cavalo tem mais de um dono (sociedade/haras). A conta do atendimento será dividida por percentual, uma nota por dono."
      >
        <Button onClick={add}>Dividir entre vários proprietários</Button>
      </Field>
    );
  }
  const label = 'Cobrança dividida entre proprietários';
  return (
    <Field className="c12" label={label} htmlFor={id} error={state.errors.ownerShares}>
      <fieldset id={id} className="owner-shares" aria-label={label}>
        {rows.map((row, place) => (
          <OwnerShare
            // biome-ignore lint/suspicious/noArrayIndexKey: two rows may hold the same until they are filled in
            key={place}
            row={row}
            place={place}
            form={state}
            onChange={(changes) => update(rows.with(place, { ...row, ...changes }))}
            onRemove={() => update(rows.toSpliced(place, 1))}
          />
        ))}
        <FormerOwner form={state} onSold={() => update(passShareOn(rows, clientId))} />
        <div className="owner-shares__row">
          <Button size="sm" onClick={add}>
            Adicionar proprietário
          </Button>
          <OwnerShareTotal rows={rows} />
        </div>
      </fieldset>
    </Field>
  );
}

interface OwnerShareProps {
  row: OwnerShareRow;
  place: number;
  form: AnimalFormState;
  /**
   * Takes just the fields that changed; the parent spreads them over the row. With row { clientId:
   * 'a', percent: '50' }, `{ percent: '60' }` keeps client 'a'.
   */
  onChange: (changes: Partial<OwnerShareRow>) => void;
  onRemove: () => void;
}

function OwnerShare({ row, place, form, onChange, onRemove }: OwnerShareProps) {
  return (
    <div className="owner-shares__row">
      <ClientSelect
        aria-label={`Proprietário ${place + 1}`}
        required
        placeholder="Selecione o proprietário"
        clients={form.clients}
        value={row.clientId}
        onChange={(clientId) => onChange({ clientId })}
      />
      <TextField
        aria-label={`Percentual do proprietário ${place + 1}`}
        inputMode="decimal"
        placeholder="%"
        mask={maskDecimalInput}
        value={row.percent}
        onChange={(percent) => onChange({ percent })}
      />
      <Button size="sm" tone="ghost" aria-label={`Remover proprietário ${place + 1}`} onClick={onRemove}>
        Remover
      </Button>
    </div>
  );
}

function FormerOwner({ form: { form, clients }, onSold }: { form: AnimalFormState; onSold: () => void }) {
  // Looked up anew from the rows and the animal's present client on each render, so the notice
  // goes away once the shares no longer yield a former owner.
  const former = findFormerOwner(form.ownerShares, form.clientId);
  if (!former) return null;
  // An id that is not in the list still gets a readable name, because the sentence and the button
  // would otherwise have a gap.
  const nameOf = (clientId: string) => {
    const client = clients.find(({ id }) => id === clientId);
    return client ? clientDisplayName(client) : 'Desconhecido';
  };
  return (
    <>
      <InlineEmptyState tone="warning">
        {nameOf(former)} continua a pagar a sua parte das contas.
      </InlineEmptyState>
      <ActionBar>
        <Button size="sm" onClick={onSold}>
          Vendeu: passar a parte para {nameOf(form.clientId)}
        </Button>
      </ActionBar>
    </>
  );
}

function OwnerShareTotal({ rows }: { rows: readonly OwnerShareRow[] }) {
  // The tick follows `isWhole`, not the rounded figure: rounding to two decimals serves the
  // display alone, so the two may differ for a tiny remainder.
  const { total, isWhole } = sumOwnerShareRows(rows);
  return (
    <output className={isWhole ? undefined : 'is-short'}>
      Total: {roundTo(total, 2)}% {isWhole ? '✓' : '(deve ser 100%)'}
    </output>
  );
}
