import { isCountedSince } from '@/catalog/model/stock-movements.ts';
import { isChildEncounter } from '@/encounters/domain/model/animal-group.ts';
import { findUnbilledAmount } from '@/encounters/domain/model/batch-amounts.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isOpenEncounterStatus } from '@/encounters/domain/model/status.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { Stores } from '@/store/types.ts';
import type { Hospitalization } from '../model/hospitalization-record.ts';
import { isBillableTask } from '../model/stay-acts.ts';
import {
  buildTaskItem,
  type ChargePosting,
  type ChargeRecovery,
  type EncounterOperations,
  hospitalizationTaskItemId,
} from '../model/stay-billing.ts';
import type { TreatmentTask } from '../model/treatment-task.ts';

interface StayBillingDependencies extends EncounterOperations {
  stores: Pick<Stores, 'encounters' | 'encounterItems' | 'products' | 'inventoryMovements'>;
}

export interface StayPatient
  extends Pick<Hospitalization, 'animalId' | 'animalName' | 'clientId' | 'clientName'> {
  /** The visit that the admission names. */
  encounterId?: string | undefined;
}

/** A stay costs nothing by itself: what is done in it is billed by one visit. */
export class StayBilling {
  private readonly deps: StayBillingDependencies;

  constructor(deps: StayBillingDependencies) {
    this.deps = deps;
  }

  /** The visit that the patient came with, or a new one. */
  openEncounter(patient: StayPatient, user: { id: string; login?: string | undefined }) {
    return answer(async () => {
      if (!patient.animalId.trim()) refuse('Animal é obrigatório para internar.');
      if (!patient.clientId.trim()) refuse('Proprietário é obrigatório para internar.');
      const known = await this.findEncounter(patient.encounterId);
      if (known) return { encounter: known, isNew: false };
      const draft = await this.deps.createEncounter.execute({ userId: user.id, intent: 'in_progress' });
      const saved = await this.deps.persistEncounterDraft.execute({
        encounter: {
          ...draft,
          encounterNumber: await this.deps.createEncounter.reserveNumberForCommit(draft.id),
          clientId: patient.clientId.trim(),
          clientName: patient.clientName.trim(),
          animalIds: [patient.animalId.trim()],
          animalNames: [patient.animalName.trim()],
        },
        editedFrom: draft,
        actor: user,
      });
      return saved.success ? { encounter: saved.encounter, isNew: true } : refuse(saved.message, saved);
    });
  }

  /** Of a visit to several animals each has a copy, and no bill shows the lines of a copy: it stands for the whole. */
  async findEncounter(id = ''): Promise<Encounter | undefined> {
    const { encounters } = this.deps.stores;
    const named = id.trim() ? await encounters.getById(id.trim()) : undefined;
    const billed =
      named && isChildEncounter(named)
        ? await encounters.getById(named.groupMeta.masterEncounterId ?? '')
        : named;
    return billed?.deletedAt ? undefined : billed;
  }

  /** Puts a completed task on the bill, once. */
  async postTask(stay: Hospitalization, task: TreatmentTask): Promise<ChargePosting> {
    if (!isBillableTask(task)) return { status: 'not_billable' };
    if (!stay.encounterId) {
      return { status: 'failed', error: 'internação sem atendimento vinculado — cobrança não lançada.' };
    }
    const encounter = await this.findEncounter(stay.encounterId);
    if (!encounter) {
      return {
        status: 'failed',
        error: 'Atendimento da internação não encontrado para lançar a cobrança.',
      };
    }
    // Also a line that the vet took off the bill: it must not come back.
    const { encounterItems, products } = this.deps.stores;
    const known = await encounterItems.getById(hospitalizationTaskItemId(task.id));
    if (known) return { status: 'already_posted' };
    if (!isOpenEncounterStatus(encounter.status)) return refuseClosed(encounter);
    const product = task.productId ? await products.getById(task.productId) : undefined;
    const item = buildTaskItem(encounter, stay, task, product);
    const added = await this.deps.mutateEncounterItem.addItem({ item });
    if (!added.success) return { status: 'failed', error: added.message };
    return { status: 'posted', encounterNumber: encounter.encounterNumber, stockAlerts: added.stockAlerts };
  }

  /** At the discharge: posts what is missing, one after the other. */
  async recoverCharges(stay: Hospitalization): Promise<ChargeRecovery> {
    const completed = stay.treatmentTasks.filter(
      (task) => task.status === 'completed' && isBillableTask(task),
    );
    const encounter = await this.findEncounter(stay.encounterId);
    const encounterNumber = encounter?.encounterNumber || stay.encounterNumber?.trim() || '';
    if (!stay.encounterId) {
      const failures = [`${completed.length} cobrança(s) sem atendimento vinculado para lançar.`];
      return { recovered: 0, counted: [], failures: completed.length > 0 ? failures : [], encounterNumber };
    }
    let recovered = 0;
    const counted = new Set<string>();
    const failures = new Set<string>();
    for (const task of completed) {
      const posting = await this.postTask(stay, task);
      if (posting.status === 'posted') {
        recovered += 1;
        for (const notice of await this.askForCount(task)) counted.add(notice);
      }
      if (posting.status === 'failed') failures.add(posting.error);
    }
    const unbilled = await this.findUnbilled(stay);
    if (unbilled) failures.add(unbilled);
    return { recovered, counted: [...counted], failures: [...failures], encounterNumber };
  }

  /** What is given while its visit is closed leaves the stock with the bill: a shelf that was counted meanwhile lacks it twice. */
  private async askForCount({ productId, completedAt }: TreatmentTask): Promise<string[]> {
    const { products, inventoryMovements } = this.deps.stores;
    const product = productId ? await products.getById(productId) : undefined;
    if (!product || !completedAt) return [];
    const counts = await inventoryMovements.listCounted(product.id);
    return isCountedSince(counts, completedAt)
      ? [`O estoque de ${product.name} foi contado depois da aplicação: confira a quantidade.`]
      : [];
  }

  /** For a visit that takes lines again, alone or with its client's batch: what was given meanwhile is on no bill. */
  async recoverReopened(
    { id, clientId }: Pick<Encounter, 'id' | 'clientId'>,
    pages: AsyncIterable<readonly Hospitalization[]>,
  ): Promise<Pick<ChargeRecovery, 'recovered' | 'counted'>> {
    let recovered = 0;
    const counted = new Set<string>();
    for await (const stays of pages) {
      for (const stay of stays) {
        if (stay.encounterId !== id && stay.clientId !== clientId) continue;
        const found = await this.recoverCharges(stay);
        recovered += found.recovered;
        for (const notice of found.counted) counted.add(notice);
      }
    }
    return { recovered, counted: [...counted] };
  }

  /** Why doses of the stay are on no bill although its visit is closed: whoever closed it didn't know of them. */
  async findUnbilled(stay: Hospitalization): Promise<string> {
    const given = stay.treatmentTasks.filter((task) => task.status === 'completed' && isBillableTask(task));
    const encounter = given.length > 0 ? await this.findEncounter(stay.encounterId) : undefined;
    if (!encounter || isOpenEncounterStatus(encounter.status)) return '';
    const { encounterItems } = this.deps.stores;
    const lines = await Promise.all(
      given.map(({ id }) => encounterItems.getById(hospitalizationTaskItemId(id))),
    );
    const items = await encounterItems.listByEncounter(encounter.id);
    const isUnbilled =
      lines.includes(undefined) ||
      (encounter.status === 'cancelled'
        ? lines.some((line) => !line?.deletedAt)
        : findUnbilledAmount(encounter, items) > 0);
    return isUnbilled ? refuseClosed(encounter).error : '';
  }
}

function refuseClosed({ encounterNumber, status }: Encounter) {
  const error =
    status === 'cancelled'
      ? `Atendimento ${encounterNumber} foi cancelado. Lance em outro atendimento o que foi administrado na internação.`
      : `Atendimento ${encounterNumber} não está aberto para lançamentos. Reabra-o para cobrar esta administração.`;
  return { status: 'failed', error } as const;
}
