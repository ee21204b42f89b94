import type { VaccineRecord } from '@/clinical/model/vaccine-record.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { ResponsibleChangeRights } from '@/encounters/domain/model/responsible-change.ts';
import type { Refusal } from '@/lib/refusal.ts';

interface Actor {
  id: string;
  login?: string | undefined;
}

type Answer<Result extends object = object> = Promise<({ success: true } & Result) | Refusal>;

/** What the workspace needs of the operations on visits. */
export interface VisitOperations {
  createEncounter: { reserveNumberForCommit(encounterId: string): Promise<string> };
  persistEncounterDraft: {
    execute(
      input: Partial<ResponsibleChangeRights> & {
        encounter: Encounter;
        editedFrom: Encounter;
        vaccineRecordsToUpsert?: readonly VaccineRecord[];
        staleVaccineRecordIds?: readonly string[];
        actor: Actor;
      },
    ): Answer<{ encounter: Encounter }>;
  };
  applyEncounterItemInventory: { execute(input: { encounterId: string }): Answer };
  mutateEncounterItem: {
    deleteItem(input: { item: Pick<EncounterItem, 'id' | 'encounterId'>; actor: Actor }): Answer;
  };
}
