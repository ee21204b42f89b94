import { describeReceipt } from '@/encounters/domain/model/installment-schedule.ts';
import { isLongAgo, localDateOf } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import type { FinalizePlan } from './finalize-plan.ts';

interface ClosedVisit {
  encounterDate: string;
  total: number;
}

export function askToSendToBatch({ encounterDate }: Pick<ClosedVisit, 'encounterDate'>) {
  return {
    title: 'Confirmar envio para lote',
    description: `${askForYear(encounterDate)}O atendimento será encerrado agora e o faturamento ficará pendente para o fluxo de fechamento em lote.`,
    confirmLabel: 'Confirmar envio',
    cancelLabel: 'Voltar para revisão',
  };
}

export function askToFinalize(
  { encounterDate, total }: ClosedVisit,
  {
    receivedNow,
    openAmount,
    installments,
  }: Pick<FinalizePlan, 'receivedNow' | 'openAmount' | 'installments'>,
) {
  return {
    title: 'Confirmar finalização do atendimento',
    description: `${askForYear(encounterDate)}O atendimento será finalizado com total de ${formatCurrencyBRL(total)} e seguirá as condições financeiras revisadas. ${describeReceipt(receivedNow, openAmount, installments)}`,
    confirmLabel: 'Confirmar finalização',
    cancelLabel: 'Voltar para revisão',
  };
}

/**
 * In January many still write last year: the visit would be in no batch or report of its month, and at the end of the
 * list. Only asked, for old visits are entered too.
 */
function askForYear(encounterDate: string): string {
  const day = localDateOf(encounterDate);
  return isLongAgo(day) ? `Confira o ano: o atendimento é de ${formatDateBR(day)}. ` : '';
}
