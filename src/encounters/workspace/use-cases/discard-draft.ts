import { answer, orRefuse } from '@/lib/refusal.ts';
import type { Stores } from '@/store/types.ts';
import type { VisitOperations } from '../model/visit-operations.ts';

interface DiscardDraftDependencies {
  stores: Pick<Stores, 'encounters' | 'encounterItems'>;
  visits: Pick<VisitOperations, 'mutateEncounterItem'>;
  deleteFiles: (encounterId: string) => Promise<void>;
}

/**
 * Gives up a visit that never got a number. Its lines give back their stock first: a failure leaves a draft that
 * can be opened and discarded again.
 */
export class DiscardDraftUseCase {
  private readonly deps: DiscardDraftDependencies;

  constructor(deps: DiscardDraftDependencies) {
    this.deps = deps;
  }

  execute(encounterId: string, actor: { id: string; login?: string | undefined }) {
    const { stores, visits, deleteFiles } = this.deps;
    return answer(async () => {
      const draft = await stores.encounters.getById(encounterId);
      // Saved in another window: it is a visit now, and somebody else's to cancel.
      if (!draft || draft.encounterNumber) return {};
      for (const item of await stores.encounterItems.listByEncounter(encounterId)) {
        orRefuse(await visits.mutateEncounterItem.deleteItem({ item, actor, userPermissions: [] }));
      }
      await deleteFiles(encounterId);
      const now = new Date().toISOString();
      // Other devices never heard of it.
      await stores.encounters.upsert({ ...draft, deletedAt: now, updatedAt: now });
      return {};
    });
  }
}
