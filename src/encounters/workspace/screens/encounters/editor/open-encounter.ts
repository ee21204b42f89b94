import type { RecordForm } from '@/app/record-form.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { VisitTotals } from '@/encounters/domain/model/visit-totals.ts';
import type { EncounterForm } from '@/encounters/workspace/model/encounter-form.ts';
import type { Animal } from '@/patients/model/animal.ts';

/** The visit on the screen, as all its sections see it. */
export interface OpenEncounter {
  /** As it is stored, live. */
  encounter: Encounter;
  /** All its stored lines, whoever entered them, live. */
  items: readonly EncounterItem[];
  form: RecordForm<EncounterForm>;
  /** Those of the visit, in its order. */
  animals: readonly Animal[];
  /** It is only read; files can still be added to a completed visit. */
  isClosed: boolean;
  totals: VisitTotals;
  /**
   * Stores what is typed, without a word about it. Null when it was refused: the form or a message then says why.
   * `boosters` are the next dates of the vaccines given, by their records.
   */
  saveDraft: (boosters?: Readonly<Record<string, string>>) => Promise<Encounter | null>;
  /** Asks whether a billed visit is to be corrected. What was typed before it was closed comes back with it. */
  /** Absent for those who may not. */
  reopen: (() => void) | undefined;
  /** Back to the list; asks first if something would be lost. */
  leave: () => void;
  /** Back to the list once the work on the visit is done and stored. */
  close: () => void;
}
