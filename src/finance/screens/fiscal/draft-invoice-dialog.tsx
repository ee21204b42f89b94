/*
 * Lets the user pick a charge and fill in the details for a new fiscal note, which is saved as a
 * draft. Live charges and the screen's notes decide what the select offers, narrowed by the search
 * text. The chosen id lives in the record form, and the charge, its total and the summary are
 * looked up from it on each render. Saving sends the form and the user to createDraft, then the
 * screen selects the new note and leaves drafting.
 */
import { useMemo, useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useLiveRecords } from '@/app/live-records.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { notaFiscalUseCases } from '@/container/finance.ts';
import type { FiscalConfig } from '@/finance/model/fiscal.ts';
import { formatFiscalRate } from '@/finance/model/fiscal-config-form.ts';
import { formatDueDay } from '@/finance/model/installment-texts.ts';
import {
  describeChargeToInvoice,
  listChargesToInvoice,
  listMonths,
  nameNote,
} from '@/finance/model/nota-fiscal-list.ts';
import { isNoteActive } from '@/finance/model/nota-fiscal-rules.ts';
import { CHARGE_STATUS_LABELS } from '@/finance/model/receivable-labels.ts';
import type { ReceivableRow } from '@/finance/model/receivable-row.ts';
import { RECEIVABLES } from '@/finance/widgets/live-receivables.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { formatCurrencyBRL, MISSING_VALUE } from '@/lib/formats.ts';
import {
  Fact,
  Facts,
  Field,
  InlineEmptyState,
  Input,
  SearchInput,
  Select,
  SurfaceCard,
  showToast,
} from '@/ui/index.ts';
import type { Invoices } from './use-invoices.ts';

/**
 * One shared array stands in until records are there. A fresh literal in the default would be a
 * new dependency on every render and make the memo below recompute each time.
 */
const NO_CHARGES: readonly ReceivableRow[] = [];

interface DraftInvoiceDialogProps {
  screen: Invoices;
  config: FiscalConfig | null;
  typed: unknown;
}

export function DraftInvoiceDialog({ screen, config, typed }: DraftInvoiceDialogProps) {
  const { records: charges = NO_CHARGES } = useLiveRecords(RECEIVABLES);
  const [search, setSearch] = useState('');
  const offered = useMemo(
    () => listChargesToInvoice(charges, screen.notes, search),
    [charges, screen.notes, search],
  );
  const form = useRecordForm({
    name: 'invoice-draft',
    // The month is the first seven characters of the local date, so 2026-03-05 gives 2026-03. The
    // rate falls back to 2 only when the config or its rate is absent; a configured rate of 0 is
    // kept.
    createForm: () => ({
      chargeId: '',
      competencia: todayLocalDate().slice(0, 7),
      aliquotaIss: formatFiscalRate(config?.aliquotaIss ?? 2),
      discriminacao: '',
      observacoes: '',
    }),
    typed,
  });
  const chargeId = form.field('chargeId');
  // Looked up among all charges, not just those offered, so a search that filters out the chosen
  // charge does not lose it.
  const charge = charges.find(({ id }) => id === chargeId.value);
  // An active note that the charge already has; it triggers the warning that the new note will
  // take its place.
  const draft = screen.notes.find((note) => note.chargeId === charge?.id && isNoteActive(note));
  // Keeps the chosen charge in the select even when the search no longer matches it. With A chosen
  // and a search that finds only B, the options are A and B; without this the select would hold a
  // value that has no option.
  const options = charge && !offered.includes(charge) ? [charge, ...offered] : offered;

  async function create() {
    const drafted = await form.save(
      () => notaFiscalUseCases.createDraft.execute({ form: form.form, user: screen.user }),
      'Falha ao criar rascunho fiscal.',
    );
    // A save without a result leaves the dialog open with what was typed, and nothing is selected.
    if (!drafted) return;
    // The id comes from the result of the save, so the screen moves to the note just drafted
    // before the dialog is dismissed.
    screen.select(drafted.nota.id);
    screen.stopDrafting();
    showToast('Nota fiscal criada como rascunho.', 'info');
  }

  return (
    <FormDialog
      form={form}
      size="lg"
      title="Nova NFS-e"
      description="Crie um rascunho fiscal a partir de uma cobrança existente."
      errorsTitle="Revise a emissão fiscal"
      closeLabel="Fechar"
      saveLabel="Criar rascunho"
      onSave={create}
      onClose={screen.stopDrafting}
    >
      <Field className="c12" label="Buscar cobrança" htmlFor="fiscal-charge-search">
        <SearchInput
          id="fiscal-charge-search"
          value={search}
          onChange={setSearch}
          placeholder="Cliente ou atendimento"
        />
      </Field>
      <Select
        className="c12"
        label="Cobrança"
        required
        placeholder="Selecione uma cobrança"
        value={chargeId.value}
        error={chargeId.error}
        options={options.map((each) => ({ value: each.id, label: describeChargeToInvoice(each) }))}
        onChange={({ target }) => chargeId.onChange(target.value)}
      />
      {draft && (
        <InlineEmptyState className="c12" tone="warning">
          Esta cobrança já tem o rascunho {nameNote(draft)}. A nova nota toma o lugar dele.
        </InlineEmptyState>
      )}
      <CodeSelect
        {...form.field('competencia')}
        className="c4"
        label="Competência"
        required
        labels={listMonths(todayLocalDate())}
      />
      <TextField {...form.field('aliquotaIss')} className="c4" label="Alíquota ISS (%)" inputMode="decimal" />
      <Input
        className="c4"
        label="Valor da cobrança"
        readOnly
        value={charge ? formatCurrencyBRL(charge.totalAmount) : MISSING_VALUE}
      />
      <TextField
        {...form.field('discriminacao')}
        label="Discriminação do serviço"
        required
        rows={4}
        placeholder="Descreva o serviço veterinário prestado."
      />
      <TextField {...form.field('observacoes')} label="Observações" rows={3} />
      {charge && (
        <div className="c12">
          <SurfaceCard
            title="Resumo da emissão"
            description="Dados consolidados da cobrança que será usada na NFS-e."
          >
            <Facts>
              <Fact label="Cliente">{charge.clientName}</Fact>
              <Fact label="Vencimento">{charge.dueAt ? formatDueDay(charge.dueAt) : 'Sem vencimento'}</Fact>
              <Fact label="Status">{CHARGE_STATUS_LABELS[charge.status]}</Fact>
              <Fact label="Valor total">{formatCurrencyBRL(charge.totalAmount)}</Fact>
            </Facts>
          </SurfaceCard>
        </div>
      )}
    </FormDialog>
  );
}
