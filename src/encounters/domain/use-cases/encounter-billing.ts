/*
 * Turns a finished visit into stored charges, consumed stock, a completed visit and audit entries.
 * A first bill goes through createFresh, which tests the margin and may split the bill among
 * owners. A corrected visit goes through rebuildWithExistingCharge, which lets billOnKept
 * recalculate the charge that holds the payments and then takes the stock and completes the visit.
 * billOnKept can also be called alone, when neither stock nor the visit's status should change. In
 * both full paths the financial snapshot must exist before the visit is marked completed, because
 * it is stored with it.
 */
import type { ChargeRecords } from '@/finance/model/charge-balance.ts';
import { listEffectivePayments } from '@/finance/model/receivable-rules.ts';
import { refuse } from '@/lib/refusal.ts';
import type { OwnerShare } from '@/patients/model/animal.ts';
import type { Encounter } from '../model/encounter.ts';
import type { FinalizeFinancialsInput } from '../model/finalize-financials.ts';
import type { EncounterItem } from '../model/item.ts';
import { EncounterLifecycle } from '../model/lifecycle.ts';
import { buildOwnerSplitFinancialGroups } from '../model/owner-billing.ts';
import { buildRefinalization, type RefinalizationInput } from '../model/refinalization.ts';
import { targetStockModeForStatus } from '../model/status.ts';
import { describeBilledDeficit, describeStatusDeficit } from '../model/stock-alert-texts.ts';
import { summarizeAlerts } from '../model/stock-reconciliation.ts';
import { CheckMarginUseCase } from './check-margin.ts';
import { correctLineCosts } from './correct-line-costs.ts';
import type { EncounterSurroundings } from './surroundings.ts';

/**
 * The kept records travel as a separate argument and are merged in by billOnKept.
 */
type RepeatedBill = Omit<RefinalizationInput, 'kept'>;

/**
 * What a first bill needs beyond a repeated one: the charge id, the payer and, where the animal
 * has several owners, their shares.
 */
interface FirstBill extends RepeatedBill, Pick<FinalizeFinancialsInput, 'chargeId' | 'payer'> {
  ownerShares?: readonly OwnerShare[] | undefined;
}

/** Stores the bill of a visit with the stock that the visit used. Call it inside the transaction that decides it. */
export class EncounterBilling {
  private readonly deps: EncounterSurroundings;

  constructor(deps: EncounterSurroundings) {
    this.deps = deps;
  }

  async createFresh(bill: FirstBill) {
    const { stores, charges, encounterRecords } = this.deps;
    const { encounter, now, actor } = bill;
    const items = await stores.encounterItems.listByEncounter(encounter.id);
    const { discountAmount, discountType } = encounter;
    // Comes before the first write, so a visit refused for its margin leaves no stock taken and no
    // charge stored here.
    const violation = await new CheckMarginUseCase(stores).execute({
      items,
      discountAmount,
      discountType,
    });
    if (violation) {
      const message = `Proteção de custo violada: ${violation.message}`;
      refuse(message, { code: 'MARGIN_PROTECTION_VIOLATION' });
    }
    // The default turns an absent group id into null, so the audit payloads carry the field even
    // without a split.
    const {
      financialGroups,
      financialSnapshot,
      ownerSplitGroupId = null,
    } = buildOwnerSplitFinancialGroups(bill, bill.ownerShares);
    // The costs are corrected first, and the returned lines, not items, go to the stock. Passing
    // items on would hand reconcile the mistyped costs that correctLineCosts has just replaced in
    // storage.
    const alerts = await this.consumeStock(encounter, await correctLineCosts(this.deps, items, now), now);
    const completed = await encounterRecords.storeWithChildren(
      EncounterLifecycle.markCompleted(encounter, { now, financialSnapshot }),
    );
    // One charge per group; a bill split among owners stores several here.
    await Promise.all(financialGroups.map((group) => charges.store(group)));
    // Shared by the entry of the visit and those of its charges, so that they agree on discount
    // and settlement. Values of the bill win, and the discount type falls back on the visit's.
    const terms = {
      encounterNumber: encounter.encounterNumber,
      discountType: bill.discountType ?? discountType,
      discountReason: bill.discountReason ?? null,
      autoSettle: bill.autoSettle ?? false,
      settlementMode: bill.settlementMode,
    };
    // Amounts here are those of the whole bill. ownerSplitCount is 0 without a split, although a
    // charge may well have been stored; with two owners' groups it is 2.
    await encounterRecords.audit(actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'encounter_finalized',
      payload: {
        ...terms,
        chargeId: financialSnapshot.chargeId,
        ownerSplitGroupId,
        ownerSplitCount: ownerSplitGroupId ? financialGroups.length : 0,
        grossAmount: bill.grossAmount,
        discountAmount: bill.discountAmount,
        netAmount: bill.netAmount,
        totalAmount: bill.netAmount,
        installmentCount: bill.installments.length,
        billingType: financialSnapshot.billingType,
        stockAlerts: summarizeAlerts(alerts),
      },
    });
    // Each charge gets its own entry with its own amounts: if a bill of 100 became charges of 60
    // and 40, the visit's entry says 100 and these say 60 and 40. Awaited one after another, they
    // are written in the order of the groups.
    for (const { charge } of financialGroups) {
      await encounterRecords.audit(actor, now, {
        entityName: 'charge',
        entityId: charge.id,
        eventType: 'financeiro_titulo_gerado',
        payload: {
          ...terms,
          encounterId: encounter.id,
          clientId: charge.clientId,
          clientName: charge.clientName,
          ownerSplitGroupId,
          grossAmount: charge.grossAmount,
          discountAmount: charge.discountAmount,
          netAmount: charge.netAmount,
          totalAmount: charge.totalAmount,
          billingType: charge.billingType,
          installmentCount: charge.installmentCount,
          paymentMethod: bill.paymentMethod,
          source: charge.source,
        },
      });
    }
    // With a split, chargeId is the one that the snapshot names, and installmentCount counts the
    // installments of the bill, not those of all the charges.
    return {
      chargeId: financialSnapshot.chargeId,
      installmentCount: bill.installments.length,
      stockAlerts: alerts.map(describeBilledDeficit),
      encounter: completed,
    };
  }

  /** Bills a corrected visit on the charge that already holds money, or that its reopening put aside. */
  async rebuildWithExistingCharge(bill: RepeatedBill, kept: ChargeRecords) {
    const { stores, encounterRecords } = this.deps;
    const { encounter, now } = bill;
    // Has to run first, as it yields the snapshot that the completed visit is stored with. Unlike
    // createFresh, this path neither tests the margin nor corrects line costs.
    const { charge, financialSnapshot, amounts } = await this.billOnKept(bill, kept);
    const items = await stores.encounterItems.listByEncounter(encounter.id);
    const alerts = await this.consumeStock(encounter, items, now);
    const completed = await encounterRecords.storeWithChildren(
      EncounterLifecycle.markCompleted(encounter, { now, financialSnapshot }),
    );
    // amounts comes from billOnKept, so this entry and that of the charge show the same totals. Of
    // the payments, those that listEffectivePayments returns are listed.
    await encounterRecords.audit(bill.actor, now, {
      entityName: 'encounter',
      entityId: encounter.id,
      eventType: 'encounter_refinalized',
      payload: {
        ...amounts,
        chargeId: charge.id,
        discountAmount: encounter.discountAmount,
        discountType: encounter.discountType,
        preservedPayments: listEffectivePayments(kept.payments).map(({ id, amount }) => ({ id, amount })),
        stockAlerts: summarizeAlerts(alerts),
      },
    });
    return {
      chargeId: charge.id,
      installmentCount: bill.installments.length,
      stockAlerts: alerts.map(describeStatusDeficit),
      encounter: completed,
    };
  }

  /** Stores the bill alone. What was paid above it becomes the client's credit. */
  async billOnKept(bill: RepeatedBill, kept: ChargeRecords) {
    const { charges, encounterRecords } = this.deps;
    const { encounter, now, actor } = bill;
    // Pure preparation up to here: the result holds the charge, any credit and the figures for the
    // audit, and is then handed to the store as a whole.
    const rebuilt = buildRefinalization({ ...bill, kept });
    const { charge, credit } = rebuilt;
    await charges.store(rebuilt);
    // The old total is read from kept, the new one from the rebuilt charge. A paid charge of 120
    // corrected to 90 gives previousAmount 120, newAmount 90 and a credit of 30.
    const amounts = {
      previousAmount: kept.charge.totalAmount,
      newAmount: charge.totalAmount,
      remainingAmount: rebuilt.remainingAmount,
    };
    await encounterRecords.audit(actor, now, {
      entityName: 'charge',
      entityId: charge.id,
      eventType: 'financeiro_titulo_recalculado',
      payload: {
        ...amounts,
        encounterId: encounter.id,
        encounterNumber: encounter.encounterNumber,
        paidAmount: rebuilt.previouslyPaid,
        preservedInstallmentCount: rebuilt.preservedInstallmentCount,
        recreatedInstallmentCount: rebuilt.recreatedInstallmentCount,
      },
    });
    // Without an overpayment there is no credit and no entry for one. The entry names both charge
    // and visit, so the credit can be traced back to its origin.
    if (credit) {
      await encounterRecords.audit(actor, now, {
        entityName: 'clientCredit',
        entityId: credit.id,
        eventType: 'financeiro_credito_gerado',
        payload: {
          clientId: credit.clientId,
          clientName: credit.clientName,
          originChargeId: charge.id,
          originEncounterId: encounter.id,
          encounterNumber: encounter.encounterNumber,
          creditAmount: credit.amount,
          paidAmount: rebuilt.previouslyPaid,
          newTotalAmount: charge.totalAmount,
        },
      });
    }
    // amounts is added for rebuildWithExistingCharge; the cancellation of a visit reads just the
    // credit.
    return { ...rebuilt, amounts };
  }

  /**
   * Brings the stock of the lines to what a completed visit calls for, at the visit's own
   * consumption location. A shortage comes back as an alert and isn't refused here: the callers
   * store the visit as completed and pass the alerts on to the audit entry and the answer.
   */
  private async consumeStock(encounter: Encounter, items: readonly EncounterItem[], now: string) {
    const { alerts } = await this.deps.inventory.reconcile(items, {
      mode: targetStockModeForStatus('completed'),
      locationId: encounter.consumptionLocationId,
      now,
    });
    return alerts;
  }
}
