import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { describeReceipt } from '@/encounters/domain/model/installment-schedule.ts';
import type { Payer } from '@/encounters/domain/model/planned-installments.ts';
import { isLongAgo, localDateOf } from '@/lib/dates.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { isOfAnotherClient, resolveOwnerShares } from '@/patients/model/owner-shares.ts';
import type { FinalizePlan } from './finalize-plan.ts';

interface ReviewedVisit extends Pick<Encounter, 'encounterDate' | 'clientId' | 'clientName'> {
  animals: readonly Pick<Animal, 'name' | 'clientId' | 'clientName' | 'ownerShares'>[];
  /** Who has paid for it, if anybody has. */
  paidBy?: Payer | undefined;
}

interface OwnedVisit extends ReviewedVisit {
  /** Whom its earlier bills asked, where they weren't paid. */
  owedBy: readonly string[];
}

export function askToSendToBatch(visit: ReviewedVisit) {
  return {
    title: 'Confirmar envio para lote',
    description: `${pointOut(visit)}O atendimento será encerrado agora e o faturamento ficará pendente para o fluxo de fechamento em lote.`,
    confirmLabel: 'Confirmar envio',
    cancelLabel: 'Voltar para revisão',
  };
}

export function askToFinalize(
  visit: OwnedVisit & { total: number },
  {
    receivedNow,
    openAmount,
    installments,
  }: Pick<FinalizePlan, 'receivedNow' | 'openAmount' | 'installments'>,
) {
  return {
    title: 'Confirmar finalização do atendimento',
    description: `${pointOut(visit)}${askForOwners(visit)}O atendimento será finalizado com total de ${formatCurrencyBRL(visit.total)} e seguirá as condições financeiras revisadas. ${describeReceipt(receivedNow, openAmount, installments)}`,
    confirmLabel: 'Confirmar finalização',
    cancelLabel: 'Voltar para revisão',
  };
}

function pointOut(visit: ReviewedVisit): string {
  return askForYear(visit.encounterDate) + askForClient(visit) + askForPayer(visit);
}

/**
 * An owner who was entered by mistake, and corrected in the animal's record alone, would get the bill. "Hoje", for whoever
 * has sold it since still owes what was done before.
 */
function askForClient({ animals, clientId, clientName }: ReviewedVisit): string {
  const animal = animals.find((each) => isOfAnotherClient(each, clientId));
  if (!animal) return '';
  return `Confira o cliente: ${animal.name} hoje é de ${animal.clientName}, e o atendimento está em nome de ${clientName}. `;
}

/** A client's money, or the credit that it was paid with, would go to another one unseen. */
function askForPayer({ paidBy, clientId, clientName }: ReviewedVisit): string {
  if (!paidBy || paidBy.clientId === clientId) return '';
  return `Confira o pagamento: o que ${paidBy.clientName} já pagou passa a valer para ${clientName}. `;
}

/**
 * One client's bill becomes that of all owners when the visit is corrected: right where one of them had been forgotten. But
 * who has bought a share since owes nothing of what was done before.
 */
function askForOwners({ animals: [animal, another], owedBy }: OwnedVisit): string {
  const owners = animal && !another && owedBy.length > 0 ? resolveOwnerShares(animal) : [];
  // A couple whose bill was divided before needs no question.
  if (owners.length < 2 || owners.every(({ clientId }) => owedBy.includes(clientId))) return '';
  return `Confira os donos: a conta será dividida entre ${owners.map(({ clientName }) => clientName).join(' e ')}. `;
}

/**
 * In January many still write last year: the visit would be in no batch or report of its month, and at the end of the
 * list. Only asked, for old visits are entered too.
 */
function askForYear(encounterDate: string): string {
  const day = localDateOf(encounterDate);
  return isLongAgo(day) ? `Confira o ano: o atendimento é de ${formatDateBR(day)}. ` : '';
}
