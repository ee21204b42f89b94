/*
 * Turns several waiting visits of one client into one batch with one charge. The request itself is
 * checked first; then, inside one transaction, the visits are read, a closing that already exists
 * is answered as it stands, and statuses, own charges, line costs, totals and planned instalments
 * are checked. What passes goes on to the storing step, which counts in the money paid before the
 * visits were reopened, puts the replaced bills out of use and writes batch, charge and visits.
 * The search for an earlier closing must come before the status check, because visits that it
 * closed no longer wait for a batch.
 */
import { appendNoteLine, type BatchClose } from '@/finance/model/batch-close.ts';
import {
  buildBatchCloseIdempotencyKey,
  findReusableBatchClose,
} from '@/finance/model/batch-close-identity.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { countPaidBefore } from '@/finance/model/paid-before.ts';
import { chargeHasPayments } from '@/finance/model/receivable-rules.ts';
import { sumMoney, toCents } from '@/lib/money.ts';
import { refuse } from '@/lib/refusal.ts';
import { isChildEncounter, isRootEncounter } from '../model/animal-group.ts';
import {
  type BatchAmounts,
  type BatchDiscount,
  computeBatchAmounts,
  computeBillableTotal,
  isBilledByMaster,
} from '../model/batch-amounts.ts';
import { type BatchBill, type BatchedEncounter, buildBatchBill, overpaymentOf } from '../model/batch-bill.ts';
import type { BatchTerms } from '../model/batch-receipt.ts';
import type { Encounter } from '../model/encounter.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { sumPlanned } from '../model/planned-installments.ts';
import { correctLineCosts } from './correct-line-costs.ts';
import { EarlierBills } from './earlier-bills.ts';
import { answerStored, type EncounterActor, requirePermission } from './encounter-records.ts';
import type { EncounterSurroundings } from './surroundings.ts';

export interface BatchCloseInput extends BatchTerms, BatchDiscount {
  encounterIds: readonly string[];
  /** Whether what was paid before the encounters were reopened pays the new batch. Refused, it is the client's credit. */
  reuseReopenedPayments?: boolean | undefined;
  /** Without this choice a batch that costs less than was paid is refused. */
  overpaymentAction?: 'manual' | 'create_credit' | undefined;
  /** Of the company, for visits without a rate of their own. */
  kmRate?: number;
  actor: EncounterActor;
  userPermissions: readonly string[];
}

export interface ClosedBatch {
  batchCloseId: string;
  chargeId: string;
  closedCount: number;
}

/** Bills several visits of one client with one charge. Asked twice for the same, it closes them once. */
export class BatchCloseUseCase {
  private readonly deps: EncounterSurroundings;
  private readonly earlierBills: EarlierBills;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
    this.earlierBills = new EarlierBills(deps);
  }

  /**
   * A missing permission, an empty selection or unusable instalments are refused before a
   * transaction is opened. Everything that reads or writes records runs inside it, so the checks
   * and the writes rest on the same data.
   */
  execute(input: BatchCloseInput) {
    return answerStored('Erro ao salvar o fechamento em lote', async () => {
      refuseUnusableInput(input);
      return this.deps.transaction.run(() => this.close(input));
    });
  }

  private async close(input: BatchCloseInput): Promise<ClosedBatch> {
    const { stores } = this.deps;
    // Promise.all keeps the order of the ids, so the first visit found gives the batch its client.
    // Ids without a visit come back undefined and are filtered out here.
    const given = (await Promise.all(input.encounterIds.map((id) => stores.encounters.getById(id)))).filter(
      (encounter) => encounter !== undefined,
    );
    // The shortcut counts only if each id was found. With one missing, the request isn't the same
    // as the earlier closing, and visits that are already closed then fail the status check.
    const earlier = given.length === input.encounterIds.length ? findEarlierClosing(given) : undefined;
    if (earlier) return earlier;

    // Runs before the test for an empty list on purpose of nothing more than order: without visits
    // it loops over nothing, returns an empty list, and the refusal two lines on answers.
    const billed = await this.listUnpaidCharges(given);
    const [first] = given;
    if (!first) refuse('Nenhum atendimento válido encontrado.', { code: 'NO_ENCOUNTERS_SELECTED' });
    const { clientId, clientName } = first;
    if (given.some((encounter) => encounter.clientId !== clientId)) {
      refuse('Um lote só pode conter atendimentos do mesmo cliente.', { code: 'MULTIPLE_CLIENTS' });
    }
    const visits = await this.readTotals(given, input.kmRate);
    // The total comes from the visits that are left after readTotals, not from what the caller
    // planned. The instalments are compared with it afterwards.
    const amounts = computeBatchAmounts(sumMoney(visits.map(({ total }) => total)), input);
    refuseWrongAmounts(input, amounts);

    const encounters = visits.map(({ encounter }) => encounter);
    const reopenedBatches = await this.earlierBills.findBatches(encounters, clientId);
    // The key is built from the visits that are really billed. One that its master bills is gone
    // by now, so listing it or not gives the same ids.
    const idempotencyKey = buildBatchCloseIdempotencyKey({
      clientId,
      encounterIds: encounters.map(({ id }) => id),
      netAmount: amounts.netAmount,
      installments: input.installments,
    });
    // Batches from which these visits were reopened must not match. Without this filter, a visit
    // that is reopened and closed again at the same amount could be answered with its old batch,
    // and nothing would be stored.
    const replaced = new Set(reopenedBatches.map(({ id }) => id));
    const match = findReusableBatchClose({
      batchCloses: (await stores.batchCloses.listByClient(clientId)).filter(({ id }) => !replaced.has(id)),
      charges: await stores.charges.listByClient(clientId),
      clientId,
      encounterIds: encounters.map(({ id }) => id),
      netAmount: amounts.netAmount,
      idempotencyKey,
    });
    if (match) {
      const { batchClose, charge } = match;
      // The id of the charge that was found wins over the one noted on the batch. With neither,
      // the caller gets an empty string, never undefined.
      const chargeId = charge?.id ?? batchClose.chargeId ?? '';
      return { batchCloseId: batchClose.id, chargeId, closedCount: encounters.length };
    }
    return this.store({
      input,
      visits,
      billed,
      amounts,
      reopenedBatches,
      idempotencyKey,
      clientId,
      clientName,
    });
  }

  /** Their own charges give way to the batch's. One that was paid can't. */
  private async listUnpaidCharges(encounters: readonly Encounter[]): Promise<Charge[]> {
    const { stores, charges } = this.deps;
    // The lists of charges stand in the order of the encounters, so the loop below can pair them
    // by position.
    const billed = await Promise.all(encounters.map(({ id }) => charges.listLive(id)));
    for (const [place, { status, encounterNumber }] of encounters.entries()) {
      if (status !== 'batch_pending') {
        refuse(`Atendimento #${encounterNumber} não está em status "Em Lote". Status atual: ${status}.`, {
          code: 'INVALID_ENCOUNTER_STATUS',
        });
      }
      for (const charge of billed[place] ?? []) {
        // The payments are queried only where the charge itself shows none. A charge passes if
        // neither it nor the stored payments know of any money; one failure refuses the whole
        // batch.
        if (!chargeHasPayments(charge) && (await stores.payments.listByCharge(charge.id)).length === 0)
          continue;
        refuse(
          `Atendimento #${encounterNumber} já possui cobrança ativa com pagamento ou bloqueio de cancelamento. Cancele ou estorne antes de fechar em lote.`,
          { code: 'ALREADY_FINALIZED' },
        );
      }
    }
    return billed.flat();
  }

  private async readTotals(encounters: readonly Encounter[], kmRate?: number): Promise<BatchedEncounter[]> {
    // One timestamp for all visits, so that cost corrections made by the same closing carry the
    // same time.
    const now = new Date().toISOString();
    const visits = await Promise.all(
      encounters.map(async (encounter) => {
        const stored = await this.deps.stores.encounterItems.listByEncounter(encounter.id);
        // Costs are corrected before anything is totalled, and the corrected lines, not the stored
        // ones, are used from here on.
        const items = await correctLineCosts(this.deps, stored, now);
        // Its master writes it. Listed as well, it would make another batch of the same visits.
        if (isBilledByMaster(encounter, items)) return [];
        return [{ encounter, total: computeBillableTotal(encounter, items, kmRate) }];
      }),
    );
    return visits.flat();
  }

  private async store(closing: Closing): Promise<ClosedBatch> {
    const { records, charges, encounterRecords } = this.deps;
    const { input, visits, amounts } = closing;
    const now = new Date().toISOString();
    const earlier = await this.findPaidBills(visits, now);
    refuseOverpayment(input, earlier, amounts.netAmount);
    // Spread order counts: the terms of the input lie flat beside the fields of the closing, and
    // earlier and now come last so that nothing overrides them.
    const bill = buildBatchBill({ ...closing, ...input, earlier, now });
    const { batch, charge } = bill;
    // A caller that doesn't say what it saw as received gets the computed sum as default, and the
    // comparison below then passes. Compared in cents, so that fractions of a float can't refuse a
    // batch. Both this refusal and the one for overpayment come before batch, charge and visits
    // are written.
    const { amountReceivedNow = bill.receivedNow } = input;
    if (toCents(amountReceivedNow) !== toCents(bill.receivedNow)) {
      // Somebody took a payment meanwhile, or gave one back.
      refuse('O valor já recebido mudou. Confira e feche o lote de novo.', { code: 'PAYMENTS_CHANGED' });
    }

    const superseded = await this.earlierBills.supersede(
      closing.reopenedBatches,
      earlier.map((records) => records.charge),
      now,
    );
    const note = 'Cancelada automaticamente ao consolidar o atendimento em fechamento em lote.';
    // The visits' own charges were found unpaid in listUnpaidCharges, which is what allows
    // cancelling them here. The note is added to the existing notes, not put in their place.
    for (const own of closing.billed) await charges.cancel(own, { notes: appendNoteLine(own.notes, note) });
    await records.batchCloses.put(batch);
    await charges.store(bill);
    const markClosed = ({ encounter, financialSnapshot }: BatchBill['closed'][number]) => {
      // The context of the reopening is dropped from the copy that is stored, since the new batch
      // has now dealt with it. Left in place, it would still point a later reader to the bill from
      // before.
      const { reopenedFinancialContext: _settled, ...raw } = encounter.raw ?? {};
      const closed = { now, batchCloseId: batch.id, financialSnapshot };
      return encounterRecords.storeWithChildren(
        EncounterLifecycle.markBatchFinalized({ ...encounter, raw }, closed),
      );
    };
    await Promise.all(bill.closed.filter(({ encounter }) => isRootEncounter(encounter)).map(markClosed));
    // A shared visit has just written its animals' parts; those that are billed for lines of their own come last.
    await Promise.all(bill.closed.filter(({ encounter }) => isChildEncounter(encounter)).map(markClosed));
    // Leaving reuseReopenedPayments out counts as consent, so the audit records true for undefined
    // as well. refuseOverpayment reads it the same way: only an explicit false declines.
    await encounterRecords.audit(input.actor, now, {
      entityName: 'batch_close',
      entityId: batch.id,
      eventType: 'batch_close_executed',
      payload: {
        ...bill.summary,
        ...superseded,
        encounterCount: visits.length,
        encounterNumbers: visits.map(({ encounter }) => encounter.encounterNumber),
        reuseReopenedPayments: input.reuseReopenedPayments !== false,
        supersededIndividualChargeIds: closing.billed.map(({ id }) => id),
      },
    });
    // Counts the visits that were billed. Of three ids, one of them billed by its master, this
    // gives 2.
    return { batchCloseId: batch.id, chargeId: charge.id, closedCount: visits.length };
  }

  private findPaidBills(visits: readonly BatchedEncounter[], now: string): Promise<ChargeRecords[]> {
    return this.earlierBills.findCharges(
      visits.map(({ encounter }) => encounter),
      now,
    );
  }
}

/** What is being closed, checked and read in one transaction. */
interface Closing {
  input: BatchCloseInput;
  visits: readonly BatchedEncounter[];
  /** The visits' own unpaid charges. */
  billed: readonly Charge[];
  amounts: BatchAmounts;
  /** From which the visits were reopened, and which this closing replaces. */
  reopenedBatches: readonly BatchClose[];
  idempotencyKey: string;
  clientId: string;
  clientName: string;
}

/** Somebody pressed twice, or closed the same visits in another window. */
function findEarlierClosing(encounters: readonly Encounter[]): ClosedBatch | undefined {
  // The set folds equal batch ids into one. A second id means that the visits were closed in
  // different batches, and no id at all that they weren't closed in one; neither can be answered
  // as a repeat.
  const [batchCloseId, another] = new Set(encounters.map((encounter) => encounter.batchCloseGroupId));
  if (!batchCloseId || another !== undefined) return undefined;
  // A reopened visit may still name its batch, so the status has to confirm that the closing
  // stands.
  if (encounters.some(({ status }) => status !== 'batch_finalized')) return undefined;
  const chargeId = encounters[0]?.financialSnapshot?.chargeId ?? '';
  return { batchCloseId, chargeId, closedCount: encounters.length };
}

function refuseUnusableInput({ userPermissions, encounterIds, installments }: BatchCloseInput): void {
  const denial = 'Sem permissão para executar fechamento em lote.';
  requirePermission(userPermissions, 'atendimentos.batchclose.execute', denial);
  if (encounterIds.length === 0) {
    refuse('Selecione ao menos um atendimento para fechar.', { code: 'NO_ENCOUNTERS_SELECTED' });
  }
  const code = 'INVALID_INSTALLMENTS';
  if (installments.length === 0) refuse('Informe ao menos uma parcela.', { code });
  // Just the sum is tested here: instalments of 100 and -100 make 0 and are refused.
  if (sumPlanned(installments) <= 0) refuse('O valor total das parcelas deve ser maior que zero.', { code });
}

/**
 * Runs once the real total is known. A discount needs a reason and a permission of its own, beside
 * the one for closing batches; without a discount neither is asked for.
 */
function refuseWrongAmounts({ installments, userPermissions }: BatchCloseInput, amounts: BatchAmounts): void {
  const { discountAmount, discountReason, netAmount } = amounts;
  if (discountAmount > 0) {
    if (discountReason === '') {
      const message = 'Informe o motivo do desconto aplicado ao fechamento em lote.';
      refuse(message, { code: 'INVALID_DISCOUNT' });
    }
    const denial = 'Permissão insuficiente para aplicar desconto no fechamento em lote.';
    requirePermission(userPermissions, 'atendimentos.discount.grant', denial);
  }
  if (netAmount <= 0) {
    refuse('O valor líquido do lote deve ser maior que zero.', { code: 'INVALID_DISCOUNT' });
  }
  const planned = sumPlanned(installments);
  // One cent of difference is let through, for sums that don't divide evenly. Three instalments of
  // 33.33 make 99.99 and pass for a batch of 100.00; 99.98 is two cents off and is refused.
  if (Math.abs(toCents(planned) - toCents(netAmount)) > 1) {
    const message = `A soma das parcelas (${planned.toFixed(2)}) deve ser igual ao valor líquido do lote (${netAmount.toFixed(2)}).`;
    refuse(message, { code: 'INVALID_INSTALLMENTS' });
  }
}

function refuseOverpayment(
  { overpaymentAction, reuseReopenedPayments }: BatchCloseInput,
  earlier: readonly ChargeRecords[],
  netAmount: number,
): void {
  // Nothing to decide if the surplus may become credit, or if the earlier money isn't to pay this
  // batch. The choice 'manual' ends like no choice at all: with 150 paid before and a batch of
  // 120, the closing is refused.
  if (overpaymentAction === 'create_credit' || reuseReopenedPayments === false) return;
  const before = countPaidBefore(earlier);
  if (overpaymentOf(netAmount, before) === 0) return;
  refuse(
    `Pagamentos preservados (${before.alreadyPaid.toFixed(2)}) excedem o novo valor do lote (${netAmount.toFixed(2)}). Confirme manualmente se deseja gerar crédito para a diferença antes de regravar.`,
    { code: 'OVERPAYMENT_REQUIRES_DECISION' },
  );
}
