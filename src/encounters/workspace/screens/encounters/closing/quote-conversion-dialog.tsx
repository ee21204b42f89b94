/*
 * Asks before a quote becomes a visit, and lets its date be moved to today. Confirming hands the
 * choice to the closing's start, waits for it and then closes the question.
 */
import { useState } from 'react';
import { localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';
import { CheckboxCard, ConfirmDialog } from '@/ui/index.ts';
import type { Closing } from './use-closing.ts';

/** Turns an offer into the visit itself, which may take place on another day. Show it only while it is open. */
export function QuoteConversionDialog({ closing }: { closing: Closing }) {
  const { open, start, stopConverting } = closing;
  const { encounterDate } = open.form.form;
  // Compares calendar days, not moments: a quote made at 08:00 is still of today at 20:00.
  const isOfToday = localDateOf(encounterDate) === todayLocalDate();
  // Ticked at first for a quote of another day. For one of today the box isn't shown, and start
  // gets false.
  const [isDatedToday, setIsDatedToday] = useState(!isOfToday);
  const [isStarting, setIsStarting] = useState(false);
  const when = formatDateTimeBR(encounterDate);

  async function convert() {
    setIsStarting(true);
    await start(isDatedToday);
    stopConverting();
  }

  // Cancelling is ignored while the start is running, so the dialog stays until the conversion has
  // ended.
  return (
    <ConfirmDialog
      open
      tone="primary"
      title="Converter orçamento em atendimento"
      description="O atendimento passa a valer: o estoque dos itens é reservado e o fluxo clínico é liberado. O orçamento deixa de existir como orçamento."
      confirmLabel="Converter em atendimento"
      confirmLoading={isStarting}
      cancelLabel="Manter como orçamento"
      onConfirm={convert}
      onCancel={() => !isStarting && stopConverting()}
    >
      {isOfToday ? (
        <p>O orçamento é de hoje ({when}) — a data do atendimento já está correta.</p>
      ) : (
        <CheckboxCard checked={isDatedToday} onChange={setIsDatedToday}>
          <b>Atualizar a data para hoje.</b> O orçamento é de {when}. Desmarque apenas se o atendimento
          realmente ocorreu naquela data.
        </CheckboxCard>
      )}
    </ConfirmDialog>
  );
}
