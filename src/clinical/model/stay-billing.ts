/*
 * Turns a completed treatment task into a line of the visit's bill and words what the user is told
 * about its charge. `buildTaskItem` combines visit, stay, task and, when given, the catalog
 * product into one `EncounterItem`, but doesn't store it. `EncounterOperations` states what is
 * needed from the visits to do that. The two describing functions return text to be appended to
 * another message, hence the space that each sentence starts with.
 */
import type { Product } from '@/catalog/model/product-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  describeSoldForm,
  ENCOUNTER_ITEM_SCHEMA_VERSION,
  type EncounterItem,
} from '@/encounters/domain/model/item.ts';
import { nameOfSoldItem } from '@/encounters/domain/model/misnamed-items.ts';
import { lineTotal } from '@/encounters/domain/model/visit-totals.ts';
import type { Refusal } from '@/lib/refusal.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { listPortions } from './catalog-choices.ts';
import { countAsSold } from './dose-quantity.ts';
import type { Hospitalization } from './hospitalization-record.ts';
import type { TreatmentTask } from './treatment-task.ts';

/** The visits' own operations, as the hospital needs them. */
export interface EncounterOperations {
  createEncounter: {
    execute(input: { userId: string; intent: 'in_progress' }): Promise<Encounter>;
    reserveNumberForCommit(encounterId: string): Promise<string>;
  };
  /**
   * Takes the visit both as edited and as it was before the edit. A refusal comes back as a value,
   * so `success` has to be checked before `encounter` is read.
   */
  persistEncounterDraft: {
    execute(input: {
      encounter: Encounter;
      editedFrom: Encounter;
      actor: { id: string; login?: string | undefined };
    }): Promise<{ success: true; encounter: Encounter } | Refusal>;
  };
  mutateEncounterItem: {
    addItem(input: {
      item: EncounterItem;
    }): Promise<{ success: true; stockAlerts: readonly string[] } | Refusal>;
  };
}

/** The same on every device: a dose completed on two of them is one line of the bill. */
export function hospitalizationTaskItemId(taskId: string): string {
  return `hosp-task:${taskId}`;
}

export function buildTaskItem(
  encounter: Pick<Encounter, 'id'>,
  { animalId }: Pick<Hospitalization, 'animalId'>,
  task: TreatmentTask,
  product?: Product,
): EncounterItem {
  const { title, doseText, route } = task;
  // Blank details are left out of the notes along with their brackets: "10 mL" and "IV" end up as
  // "(10 mL · IV)".
  const details = [doseText, route].filter(isNonBlankText).map((text) => text.trim());
  const now = new Date().toISOString();
  // `saleUnit` is split off because it isn't a field of the line: it only leads to `form`. Without
  // a product there are no portions to count by.
  const { saleUnit, ...sold } = countAsSold(task, product && listPortions(product));
  // The same object fills the line and goes to `lineTotal`, so the total can't differ from the
  // amounts beside it.
  const amounts = { ...sold, discountAmount: 0 };
  const form = saleUnit && describeSoldForm(saleUnit);
  return {
    ...catalogLinkOf(task),
    id: hospitalizationTaskItemId(task.id),
    schemaVersion: ENCOUNTER_ITEM_SCHEMA_VERSION,
    encounterId: encounter.id,
    animalId,
    ...form,
    // "1 × R$ 9,20" of a box would be the box.
    catalogItemName: form && product?.name === title ? nameOfSoldItem(product, form).catalogItemName : title,
    catalogItemCode: '',
    ...amounts,
    // Unrounded, as every line: 24 doses came to 12 cents more than their paid bill, which nobody could ever charge.
    totalPrice: lineTotal(amounts),
    inventoryReservedQuantity: 0,
    inventoryConsumedQuantity: 0,
    notes: `Internação — ${title}${details.length > 0 ? ` (${details.join(' · ')})` : ''}`,
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
  };
}

/**
 * The order decides when a task carries several ids: product before exam, exam before service. A
 * task with none of them, just a typed title, becomes a service.
 */
function catalogLinkOf({ productId, examId, serviceId = '' }: TreatmentTask) {
  if (productId) return { type: 'product', catalogItemId: productId } as const;
  if (examId) return { type: 'exam', catalogItemId: examId } as const;
  return { type: 'service', catalogItemId: serviceId } as const;
}

/**
 * `status` tells which other fields exist: an error only on "failed", the visit's number and the
 * stock alerts only on "posted".
 */
export type ChargePosting =
  | { status: 'not_billable' | 'already_posted' }
  | { status: 'failed'; error: string }
  | { status: 'posted'; encounterNumber: string; stockAlerts: readonly string[] };

/** What the message about a completed task adds to tell of its charge. */
export function describePosting(posting: ChargePosting): string {
  if (posting.status === 'failed') return ` Atenção: ${posting.error}`;
  // Nothing to charge and charged before are both no news, so the message stays as it is.
  if (posting.status !== 'posted') return '';
  const { encounterNumber, stockAlerts } = posting;
  // A visit without a number yet is called "vinculado" instead. The alerts follow as sentences of
  // their own, parted by single spaces.
  return [` Cobrança lançada no atendimento ${encounterNumber || 'vinculado'}.`, ...stockAlerts].join(' ');
}

export interface ChargeRecovery {
  recovered: number;
  /** Whose shelf has to be looked at. */
  counted: readonly string[];
  /**
   * Ready sentences, shown to the user as they are.
   */
  failures: readonly string[];
  encounterNumber: string;
}

/** What the message about a discharge adds. */
export function describeRecovery({ recovered, counted, failures, encounterNumber }: ChargeRecovery): string {
  // Parts that don't apply become `false`, 0-length text or the like and are filtered out. With 2
  // recovered, nothing counted, no failures and a visit number, only the first and the last
  // sentence remain. They join without a separator, as each brings its own space.
  return [
    recovered > 0 && ` ${recovered} cobrança(s) pendente(s) foram lançadas agora.`,
    counted.length > 0 && ` ${counted.join(' ')}`,
    failures.length > 0 && ` Atenção: ${failures.join(' ')}`,
    encounterNumber && ` Feche o atendimento ${encounterNumber} no módulo Atendimentos.`,
  ]
    .filter(Boolean)
    .join('');
}
