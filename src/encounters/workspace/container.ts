import { deleteBlob, encounterAttachmentBlobKey, listBlobKeys } from '@/store/blob-store.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import type { VisitOperations } from './model/visit-operations.ts';
import { DiscardDraftUseCase } from './use-cases/discard-draft.ts';
import { SaveEncounterUseCase } from './use-cases/save-encounter.ts';

export function buildEncounterWorkspace({ stores }: Foundation, visits: VisitOperations) {
  return {
    encounterWorkspace: {
      saveEncounter: new SaveEncounterUseCase({
        stores,
        visits,
        transaction: writingTo(
          'encounters',
          'encounterItems',
          'animals',
          'vaccineRecords',
          'products',
          'inventoryMovements',
          'charges',
          'installments',
          'payments',
          'clientCredits',
          'batchCloses',
          'appState',
        ),
      }),
      discardDraft: new DiscardDraftUseCase({
        stores,
        visits,
        async deleteFiles(encounterId) {
          const keys = await listBlobKeys(encounterAttachmentBlobKey(encounterId, ''));
          await Promise.all(keys.map(deleteBlob));
        },
      }),
    },
  };
}
