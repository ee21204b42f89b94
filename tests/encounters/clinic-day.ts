/*
 * Stocks a small clinic, opens four visits and lets windows act on them by chance. Each call of
 * doSomething reads the visits, picks one and a step, and sends the step through the use cases. A
 * window remembers lines and forms as it saw them earlier, so it can send stale data, like a
 * screen that was left open. What succeeds in writing or finalizing goes into the ClinicRecord it
 * was given, which several windows can share. A refusal is an ordinary outcome; a
 * PERSISTENCE_ERROR throws.
 */
import { buildEncountersUseCases } from '@/encounters/domain/container.ts';
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { computeBillableTotal } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { fromCents, toCents } from '@/lib/money.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import { type ClinicContainer, clinicContainer } from '../support/clinic-container.ts';
import { anEncounter, anEncounterItem, aProduct } from '../support/records.ts';

const PRODUCTS = ['flunixin', 'dipirona'];
const LOTS_OF_EACH = 3;
const UNITS_IN_A_LOT = 4;
/**
 * Two products with three lots of four units: 24. Follows the constants above, so they can be
 * changed without touching the checks.
 */
export const OPENING_STOCK = PRODUCTS.length * LOTS_OF_EACH * UNITS_IN_A_LOT;

const PERMISSIONS = PERMISSION_CATALOG.map(({ code }) => code);
const RECEPTION: UserSnapshot = {
  id: 'user_reception',
  fullName: 'Recepção',
  login: 'recepcao',
  role: 'user',
  roleCodes: [],
  permissionSnapshot: PERMISSIONS,
  scopeSnapshot: [],
  policyVersion: 1,
  crmv: '',
  crmvUf: null,
  crmvNumber: null,
  signature: null,
};
const BY = { actor: { id: 'user_vet', login: 'vet' }, userPermissions: PERMISSIONS };

export async function openClinicDay(clinic: ClinicContainer, random: SeededRandom): Promise<void> {
  for (const id of PRODUCTS) {
    // The first lot of each product lies in the car and the other two in the clinic, so 4 units
    // are at one place and 8 at the other.
    const batches = Array.from({ length: LOTS_OF_EACH }, (_, place) => ({
      batchNumber: `${id}-${place}`,
      quantity: UNITS_IN_A_LOT,
      locationId: place === 0 ? 'car' : 'clinic',
      expiryDate: `2026-0${random.between(2, 9)}-01`,
    }));
    // JSON.parse returns any, which lets batches with just these four fields pass the type check.
    await clinic.products.upsert(aProduct(JSON.parse(JSON.stringify({ id, batches }))));
  }
  for (let number = 1; number <= 4; number += 1) {
    const animalIds = random.chance(0.3) ? ['estrela', 'trovao'] : ['estrela'];
    const id = `visit-${number}`;
    await clinic.encounters.upsert(
      anEncounter({ id, encounterNumber: `ATD-2026-0000${number}`, status: 'quote', animalIds }),
    );
  }
}

/**
 * Undefined means that the step found nothing to do, which is told apart from a refusal.
 */
type Step = (visit: Encounter, items: EncounterItem[]) => Promise<{ success: boolean } | undefined>;

/** What was done, by any window. */
export interface ClinicRecord {
  /** What each visit was last billed for. */
  billed: Map<string, number>;
  written: { visitId: string; word: string }[];
}

/** One window of the clinic. What it does next is chance; what isn't allowed just then is refused. */
export class ClinicWindow {
  /**
   * Each window gets use cases of its own over the one foundation. They are spread last so that
   * they take the place of the container's.
   */
  private readonly window = { ...clinicContainer, ...buildEncountersUseCases(clinicContainer.foundation) };
  private readonly random: SeededRandom;

  private readonly record: ClinicRecord;
  /** Forms that were left open, as they were last loaded. */
  private readonly forms = new Map<string, Encounter>();
  /**
   * Lines as this window first saw them. Entries are never renewed, so they grow older with every
   * change.
   */
  private readonly lines = new Map<string, EncounterItem>();

  constructor(random: SeededRandom, record: ClinicRecord) {
    this.random = random;
    this.record = record;
  }

  async doSomething(): Promise<string> {
    const { random, window } = this;
    const visits = (await window.encounters.list()).filter(isRootEncounter);
    const visit = random.pick(visits);
    // The visit is picked before the step is known. closeBatch and pay ignore it, so the visit
    // named in the returned text need not be the one they touched.
    const [name, step] = random.pick(Object.entries(this.steps));
    const items = await window.encounterItems.listByEncounter(visit.id);
    const result = await step(visit, items);
    if (result && 'code' in result && result.code === 'PERSISTENCE_ERROR') {
      throw new Error(`${name}: ${JSON.stringify(result)}`);
    }
    // The status is the one read before the step, not what the step made of it.
    return `${name} ${visit.id} (${visit.status}): ${result?.success ?? '–'}`;
  }

  /**
   * Field initializers run before the constructor's body, when random isn't set yet. That works
   * because the arrow functions read it only once they are called.
   */
  private readonly steps: Readonly<Record<string, Step>> = {
    addLine: ({ id }) =>
      this.visits.mutateEncounterItem.addItem({ item: this.inventLine(id), ...this.somewhere() }),
    changeLine: async (_visit, items) => this.changeLine(items),
    deleteLine: async (_visit, items) =>
      items[0] && this.visits.mutateEncounterItem.deleteItem({ ...BY, item: items[0] }),
    write: (visit) => this.write(visit),
    start: (visit) => this.move(visit, 'in_progress'),
    finalize: (visit, items) => this.finalize(visit, items),
    correct: async (visit, items) => {
      // A refused move isn't looked at: the rest goes on and meets whatever state the visit is in.
      if (visit.status === 'completed') await this.move(visit, 'in_progress');
      await this.changeLine(items);
      // The lines are read again because changeLine has just altered one. With the old ones, the
      // total agreed on would be that of before the correction.
      return this.finalize(visit, await this.window.encounterItems.listByEncounter(visit.id));
    },
    // The target is chosen without regard to the present status, so that forbidden moves are tried
    // too.
    reopen: (visit) => this.move(visit, this.random.pick(['in_progress', 'batch_pending'])),
    sendToBatch: ({ id }) => this.visits.sendEncounterToBatch.execute({ ...BY, encounterId: id }),
    closeBatch: () => this.closeBatch(),
    pay: () => this.pay(),
    cancel: async ({ id }) =>
      this.random.chance(0.2)
        ? this.visits.cancelEncounter.execute({ ...BY, encounterId: id, reason: 'Engano' })
        : undefined,
  };

  private get visits() {
    return this.window.encountersUseCases;
  }

  private inventLine(encounterId: string): EncounterItem {
    const unitPrice = this.random.between(101, 9999) / 100;
    const quantity = this.random.between(1, 5);
    return anEncounterItem({
      encounterId,
      type: 'product',
      catalogItemId: this.random.pick(PRODUCTS),
      quantity,
      unitPrice,
      totalPrice: priceOf(unitPrice, quantity),
    });
  }

  private somewhere() {
    return this.random.chance(0.5) ? { consumptionLocationId: this.random.pick(['car', 'clinic']) } : {};
  }

  /** From a form that may know the line as it was before its stock moved. */
  private async changeLine([item]: readonly EncounterItem[]) {
    if (!item) return undefined;
    // Every change starts from the first copy. A line first seen with quantity 2 and changed to 5
    // is, at the next change, sent again as the line of 2 with only its quantity and total
    // replaced.
    const opened = this.lines.get(item.id) ?? item;
    this.lines.set(item.id, opened);
    const quantity = this.random.between(1, 8);
    const next = { ...opened, quantity, totalPrice: priceOf(opened.unitPrice, quantity) };
    return this.visits.mutateEncounterItem.updateItem({ ...BY, next, ...this.somewhere() });
  }

  /** Adds a word to the notes of a form that may have been open for long. */
  private async write(visit: Encounter) {
    const form = this.forms.get(visit.id) ?? visit;
    const field = this.random.pick(['anamnesis', 'diagnosis']);
    const word = this.random.id('word');
    const clinicalRecord = { ...form.clinicalRecord, [field]: `${form.clinicalRecord[field]} ${word}` };
    // The form goes along as editedFrom, in the state in which this window loaded it. Another
    // window may have written to the visit since then.
    const result = await this.visits.persistEncounterDraft.execute({
      encounter: { ...form, clinicalRecord },
      editedFrom: form,
      actor: BY.actor,
    });
    // Only a word whose saving succeeded is demanded later. After a failure the old form is
    // dropped, so the next write starts from the visit as it is listed then.
    if (result.success) {
      this.record.written.push({ visitId: visit.id, word });
      this.forms.set(visit.id, result.encounter);
    } else this.forms.delete(visit.id);
    return result;
  }

  private move({ id }: Encounter, target: EncounterStatus) {
    const reason = 'Correção';
    return this.visits.transitionEncounterStatus.execute({ ...BY, encounterId: id, target, reason });
  }

  private async finalize(visit: Encounter, items: readonly EncounterItem[]) {
    // Reckoned from what this window read. If another window changes a line in between, this is
    // still the total agreed on, and on success it is the one recorded.
    const total = computeBillableTotal(visit, items);
    const result = await this.visits.finalizeEncounter.execute({
      ...BY,
      encounterId: visit.id,
      notes: '',
      ...this.agreeOn(total),
    });
    // Replaces the entry of an earlier closing, since a visit that was reopened is billed anew.
    if (result.success) this.record.billed.set(visit.id, total);
    return result;
  }

  private async closeBatch() {
    // Each waiting visit is left out one time in five, so batches also close with only some of
    // them, or are tried with none.
    const waiting = (await this.window.encounters.listByStatus('batch_pending')).filter(() =>
      this.random.chance(0.8),
    );
    const totals = await Promise.all(
      waiting.filter(isRootEncounter).map(async (visit) => {
        const items = await this.window.encounterItems.listByEncounter(visit.id);
        // Added up in cents, so that no rounding of fractions gets into the sum.
        return toCents(computeBillableTotal(visit, items));
      }),
    );
    return this.visits.batchClose.execute({
      ...BY,
      encounterIds: waiting.map(({ id }) => id),
      overpaymentAction: 'create_credit',
      ...this.agreeOn(fromCents(totals.reduce((sum, total) => sum + total, 0))),
    });
  }

  /** One to three installments, some of them paid at once. */
  private agreeOn(total: number) {
    const { random } = this;
    const count = random.between(1, 3);
    // The first installment takes what the division leaves over: 100.00 in three parts is 33.34,
    // 33.33 and 33.33.
    const part = Math.floor(toCents(total) / count);
    // autoSettle is absent from about half of the installments, because spreading false adds no
    // field. Otherwise it is true or false, so all three forms occur.
    return {
      paymentMethod: random.pick(['pix', 'credit_card']),
      installments: Array.from({ length: count }, (_, place) => ({
        amount: fromCents(place === 0 ? toCents(total) - part * (count - 1) : part),
        dueAt: `2026-0${3 + place}-10`,
        ...(random.chance(0.5) && { autoSettle: random.chance(0.5) }),
      })),
    };
  }

  private async pay() {
    const open = (await this.window.charges.list()).filter(
      ({ status }) => status === 'pending' || status === 'partial',
    );
    // Guards the pick against an empty list.
    const charge = open[0] && this.random.pick(open);
    if (!charge) return undefined;
    // Pays between one cent and what was open when the list was read; the 1 stands in where
    // nothing is open. If the other window pays first, the excess is to become credit.
    return this.window.financeiroUseCases.registerChargePayment.execute({
      chargeId: charge.id,
      amount: fromCents(
        this.random.between(1, toCents(charge.totalAmount) - toCents(charge.paidAmount) || 1),
      ),
      method: 'pix',
      receivedAt: '',
      notes: '',
      overpaymentAction: 'create_credit',
      user: RECEPTION,
    });
  }
}

function priceOf(unitPrice: number, quantity: number): number {
  // Multiplies whole cents: 33.34 times 3 is 3334 * 3 = 10002, which is 100.02.
  return fromCents(toCents(unitPrice) * quantity);
}
