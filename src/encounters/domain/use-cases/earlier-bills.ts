/*
 * Finds the batches and charges that reopened visits were billed with, and marks them cancelled
 * and superseded once a new batch takes their place. findBatches refuses what can't be replaced,
 * findCharges gathers the earlier charges, and supersede writes the batches, charges and
 * installments. supersede repeats none of the checks, so it relies on getting batches that
 * findBatches let through. No transaction is opened here; that is left to the caller.
 */
import { appendNoteLine, type BatchClose } from '@/finance/model/batch-close.ts';
import type { Charge } from '@/finance/model/charge.ts';
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { isInForce, type Supersession } from '@/finance/model/supersession.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Encounter } from '../model/encounter.ts';
import { readReopenedFinancialContext } from '../model/reopened-financials.ts';
import type { EncounterSurroundings } from './surroundings.ts';

/**
 * The fields that outOfUse reads from a batch, a charge and an installment alike; notes is
 * required because a line is appended to it.
 */
interface Superseded extends Supersession {
  notes: string;
}

/**
 * What reopened visits were billed with before their new batch. Left in force, the client would owe the old batch
 * beside the corrected one.
 */
export class EarlierBills {
  private readonly deps: EncounterSurroundings;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
  }

  /** The batches still in force from which the visits were reopened. Refuses where one can't be replaced whole. */
  async findBatches(encounters: readonly Encounter[], clientId: string): Promise<BatchClose[]> {
    const { stores, charges } = this.deps;
    // Undefined for a visit without a reopened context or without an earlier batch; such visits
    // drop out below.
    const ids = encounters.map((visit) => readReopenedFinancialContext(visit)?.previousBatchCloseId);
    // The Set loads a batch once however many visits came from it: b1, b1 and undefined lead to a
    // single read of b1. Loaded twice, it would be replaced and reported twice.
    const named = await Promise.all(
      [...new Set(ids.filter(isNonBlankText))].map((id) => stores.batchCloses.getById(id)),
    );
    const batches = named.filter((batch) => batch !== undefined).filter(isInForce);
    for (const batch of batches) {
      const code = 'ALREADY_FINALIZED';
      // A single visit still closed in the batch is enough to refuse: superseding the batch would
      // also end the charge for that visit.
      if ((await charges.listClosedIn(batch)).length > 0) {
        const message = `O lote ${batch.batchNumber} ainda cobra outros atendimentos. Reabra-os antes de fechar este de novo.`;
        refuse(message, { code });
      }
      const charge = await this.findCharge(batch);
      // A cancelled or absent charge doesn't tie the batch to a client. A live one does: the debt
      // of client A can't be replaced by a bill to client B.
      if (charge && charge.status !== 'cancelled' && charge.clientId !== clientId) {
        const message = `O lote ${batch.batchNumber} foi cobrado de outro cliente. Feche antes os atendimentos dele ou cancele a cobrança no módulo Financeiro.`;
        refuse(message, { code });
      }
    }
    return batches;
  }

  /** The charges on which the visits were paid before. */
  async findCharges(encounters: readonly Encounter[], now: string): Promise<ChargeRecords[]> {
    const { charges } = this.deps;
    const found = await charges.findAllEarlier(encounters);
    return Promise.all(found.map((records) => charges.keepOpeningPayment(records, now)));
  }

  /** Takes them out of use for good; their payments count on the new batch alone. */
  async supersede(batches: readonly BatchClose[], charges: readonly Charge[], now: string) {
    const { stores, records } = this.deps;
    // A batch without a charge gives undefined, which passes the next filter and is dropped when
    // the map is built.
    const billed = await Promise.all(batches.map((batch) => this.findCharge(batch)));
    // Replaced, a charge that finance has cancelled would take its payments out of the cash books of their months.
    const live = billed.filter((charge) => charge?.status !== 'cancelled');
    // Keyed by id, since a charge may be handed in and also be found through its batch. It is then
    // written once, with the record just read taking precedence, and its note is added once.
    const replaced = new Map(
      [...charges, ...live].flatMap((charge) => (charge ? [[charge.id, charge]] : [])),
    );
    for (const batch of batches) {
      const reason = 'Lote anterior substituído por refinalização após reabertura.';
      const note = `Lote substituído em ${now} por refinalização dos atendimentos reabertos.`;
      await records.batchCloses.put({ ...batch, ...outOfUse(batch, reason, note, now) });
    }
    const installmentIds: string[] = [];
    for (const charge of replaced.values()) {
      const reason = 'Cobrança anterior substituída por refinalização do lote.';
      const note = `Cobrança substituída em ${now} por novo fechamento em lote.`;
      await records.charges.put({ ...charge, ...outOfUse(charge, reason, note, now) });
      for (const installment of await stores.installments.listByCharge(charge.id)) {
        // An installment that is already cancelled keeps its record untouched and is left out of
        // the ids returned.
        if (installment.status === 'cancelled') continue;
        const ofInstallment = 'Parcela anterior substituída por refinalização do lote.';
        const noteOfInstallment = `Parcela substituída em ${now} por novo fechamento em lote.`;
        installmentIds.push(installment.id);
        // outOfUse is spread last, so that its status and dates replace those of the record.
        await records.installments.put({
          ...installment,
          ...outOfUse(installment, ofInstallment, noteOfInstallment, now),
        });
      }
    }
    return {
      replacedBatchCloseIds: batches.map(({ id }) => id),
      replacedChargeIds: [...replaced.keys()],
      replacedInstallmentIds: installmentIds,
    };
  }

  private async findCharge({ chargeId }: BatchClose): Promise<Charge | undefined> {
    return chargeId ? this.deps.stores.charges.getById(chargeId) : undefined;
  }
}

/**
 * Dates and a reason that the record already has are kept, and an empty string counts as none. A
 * charge cancelled earlier with a reason keeps both and gains supersededAt. The note is appended
 * each time, so calling it twice on one record leaves two lines.
 */
function outOfUse(record: Superseded, reason: string, note: string, now: string) {
  return {
    status: 'cancelled' as const,
    cancelledAt: record.cancelledAt || now,
    supersededAt: record.supersededAt || now,
    supersededByBatchId: null,
    replacedByBatchId: null,
    cancellationReason: record.cancellationReason || reason,
    notes: appendNoteLine(record.notes, note),
  };
}
