/*
 * Puts together the operations of the visit workspace from the shared foundation and from what
 * other modules hand in. The operations share the same stores, and several reach visits through
 * the same `visits` object. Saving and finalizing also run in the same kind of transaction, while
 * issuing a prescription has a narrower one of its own.
 */
import type { UserSnapshot } from '@/identity/model/user.ts';
import type { SharedOptionLists } from '@/patients/model/animal-catalogs.ts';
import { PrintRecords } from '@/printing/use-cases/print-records.ts';
import {
  base64ToBlob,
  deleteBlob,
  encounterAttachmentBlobKey,
  hasBlob,
  listBlobKeys,
  putBlob,
} from '@/store/blob-store.ts';
import { writingTo } from '@/store/transactions.ts';
import type { Foundation } from '@/store/types.ts';
import { getDeviceId } from '@/sync/use-cases/server-api/device-headers.ts';
import type { BillingOperations, VisitOperations } from './model/visit-operations.ts';
import { AttachFileUseCase } from './use-cases/attach-file.ts';
import { DiscardDraftUseCase } from './use-cases/discard-draft.ts';
import { FinalizeVisitUseCase } from './use-cases/finalize-visit.ts';
import { IssuePrescriptionUseCase } from './use-cases/issue-prescription.ts';
import { type ReturnAgenda, ReturnVisits } from './use-cases/return-visits.ts';
import { SaveEncounterUseCase } from './use-cases/save-encounter.ts';
import { VisitOptionLists } from './use-cases/visit-option-lists.ts';

/**
 * `getCurrentUser` is a function so that the user is looked up when an operation needs it, not
 * fixed when the workspace is built.
 */
interface WorkspaceSurroundings {
  encountersUseCases: VisitOperations & BillingOperations;
  agenda: ReturnAgenda;
  animalsUseCases: { animalOptionLists: SharedOptionLists };
  getCurrentUser: () => UserSnapshot | null;
}

export function buildEncounterWorkspace(foundation: Foundation, surroundings: WorkspaceSurroundings) {
  const { stores } = foundation;
  // Gives the blob store's functions the short names under which saving and attaching use them.
  const files = {
    keyOf: encounterAttachmentBlobKey,
    has: hasBlob,
    put: putBlob,
    delete: deleteBlob,
    base64ToBlob,
  };
  const visits = surroundings.encountersUseCases;
  // Names the tables for saving and finalizing alike, so a change to this list affects both.
  const transaction = writingTo(
    ...(['encounters', 'encounterItems', 'vaccineRecords', 'products', 'exams'] as const),
    ...(['clients', 'animals', 'users'] as const),
    ...(['inventoryMovements', 'charges', 'installments', 'payments', 'clientCredits'] as const),
    ...(['batchCloses', 'appState'] as const),
  );
  return {
    encounterWorkspace: {
      saveEncounter: new SaveEncounterUseCase({
        stores,
        visits,
        files,
        audit: foundation.createAuditService(),
        transaction,
      }),
      optionLists: new VisitOptionLists(stores, surroundings.animalsUseCases.animalOptionLists),
      finalizeVisit: new FinalizeVisitUseCase({ stores, visits, transaction }),
      returnVisits: new ReturnVisits(stores, surroundings.agenda, new PrintRecords(stores, getDeviceId)),
      attachFile: new AttachFileUseCase(files),
      issuePrescription: new IssuePrescriptionUseCase({
        stores,
        // An entry of its own says more than the one of the queue would.
        records: foundation.createRecordWriters(),
        audit: foundation.createAuditService(),
        transaction: writingTo('prescriptions'),
        getCurrentUser: surroundings.getCurrentUser,
      }),
      discardDraft: new DiscardDraftUseCase({
        stores,
        visits,
        async deleteFiles(encounterId) {
          // The keys are listed first and then deleted side by side. A visit without files gives
          // an empty list and nothing happens; if one deletion fails, the whole call rejects,
          // though the others have already been started.
          const keys = await listBlobKeys(encounterAttachmentBlobKey(encounterId, ''));
          await Promise.all(keys.map(deleteBlob));
        },
      }),
    },
  };
}
