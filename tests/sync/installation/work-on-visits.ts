/*
 * Takes visits at random through billing, together with whatever else is done to them at the time.
 * Each save loads one visit and runs one of the steps on it through the application's use cases.
 * The steps keep no state between them: amounts are read afresh from the stored items just before
 * they are billed. No step reports an edit, so save answers null whatever came of it.
 */
import { isRootEncounter } from '@/encounters/domain/model/animal-group.ts';
import { computeBillableTotal } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { PERMISSION_CATALOG } from '@/identity/model/permission-catalog.ts';
import { fromCents, sumCents } from '@/lib/money.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import { anEncounterItem } from '../../support/records.ts';
import type { Work } from './work.ts';

const BY = {
  actor: { id: 'user_vet', login: 'vet' },
  userPermissions: PERMISSION_CATALOG.map(({ code }) => code),
};
const TERMS = { paymentMethod: 'pix', notes: '' } as const;

/** Bills visits, reopens them and closes them in batches; what isn't allowed just then is refused. */
export function workOnVisits(container: ClinicContainer): Work {
  const { encounters, encounterItems, encountersUseCases } = container;
  const {
    mutateEncounterItem,
    finalizeEncounter,
    transitionEncounterStatus,
    sendEncounterToBatch,
    batchClose,
  } = encountersUseCases;

  const readTotal = async (visit: Encounter) =>
    computeBillableTotal(visit, await encounterItems.listByEncounter(visit.id));
  const move = (target: EncounterStatus) => (visit: Encounter) =>
    transitionEncounterStatus.execute({ ...BY, encounterId: visit.id, target, reason: 'Correção' });
  const steps = [
    (visit: Encounter) =>
      mutateEncounterItem.addItem({
        item: anEncounterItem({ encounterId: visit.id, unitPrice: 50, totalPrice: 50 }),
      }),
    async (visit: Encounter) => {
      // One installment carries the whole total; a visit whose total is 0 is billed at 30 instead.
      const installments = [{ amount: (await readTotal(visit)) || 30, dueAt: '2026-03-10' }];
      return finalizeEncounter.execute({ ...BY, ...TERMS, encounterId: visit.id, installments });
    },
    move('in_progress'),
    move('batch_pending'),
    (visit: Encounter) => sendEncounterToBatch.execute({ ...BY, encounterId: visit.id }),
    async () => {
      // This step ignores the visit that was chosen and closes all that wait. The amount is summed
      // over the root encounters, while encounterIds names every waiting one.
      const waiting = await encounters.listByStatus('batch_pending');
      const totals = await Promise.all(waiting.filter(isRootEncounter).map(readTotal));
      return batchClose.execute({
        ...BY,
        ...TERMS,
        encounterIds: waiting.map(({ id }) => id),
        installments: [{ amount: fromCents(sumCents(totals)), dueAt: '2026-04-10' }],
        overpaymentAction: 'create_credit',
      });
    },
  ];
  return {
    listIds: async () => (await encounters.list()).filter(isRootEncounter).map(({ id }) => id),
    async save(id, _text, variety) {
      const visit = id ? await encounters.getById(id) : undefined;
      // With six steps, a variety of 0.5 gives index 3, the move to batch_pending. Exactly 1 would
      // give index 6, where there is no step, so nothing happens.
      await (visit && steps[Math.floor(variety * steps.length)]?.(visit));
      return null;
    },
  };
}
