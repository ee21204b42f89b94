import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import type { Animal } from '@/patients/model/animal.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';

type RepairedStores = Pick<Stores, 'encounters' | 'encounterItems' | 'animals'>;

/**
 * Visits, lines and animals as the entries of a plan leave them, one after the other. A plan may name the same record
 * twice: read from the store each time, it would lose what the entry before had corrected.
 */
export class RecordsUnderRepair {
  readonly removedLines: EncounterItem[] = [];
  private readonly stores: RepairedStores;
  private readonly encounters = new Map<string, Encounter>();
  private readonly animals = new Map<string, Animal>();
  /** The new lines of each visit, which the plan may still replace. */
  private readonly added = new Map<string, EncounterItem[]>();

  constructor(stores: RepairedStores) {
    this.stores = stores;
  }

  get newLines(): EncounterItem[] {
    return [...this.added.values()].flat();
  }

  get hasChanges(): boolean {
    return [this.encounters, this.animals].some(({ size }) => size > 0) || this.hasChangedLines;
  }

  private get hasChangedLines(): boolean {
    return this.removedLines.length > 0 || this.newLines.length > 0;
  }

  async findEncounter(id: string): Promise<Encounter | undefined> {
    return this.encounters.get(id) ?? this.stores.encounters.getById(id);
  }

  async findAnimal(id: string): Promise<Animal | undefined> {
    return this.animals.get(id) ?? this.stores.animals.getById(id);
  }

  changeEncounter(encounter: Encounter): void {
    this.encounters.set(encounter.id, encounter);
  }

  changeAnimal(animal: Animal): void {
    this.animals.set(animal.id, animal);
  }

  addLines(encounterId: string, lines: readonly EncounterItem[]): void {
    this.added.set(encounterId, [...(this.added.get(encounterId) ?? []), ...lines]);
  }

  /** Without ids, all lines of the visit. */
  async removeLines(encounterId: string, ids?: readonly string[]): Promise<void> {
    const stored = await this.stores.encounterItems.listByEncounter(encounterId);
    const known = new Set(this.removedLines.map(({ id }) => id));
    this.removedLines.push(
      ...stored.filter(({ id }) => !known.has(id) && (ids === undefined || ids.includes(id))),
    );
    if (!ids) this.added.delete(encounterId);
  }

  /** Side by side: one after the other, thousands of corrections would hold up all other saves for a minute. */
  async write({ encounters, encounterItems, animals }: RecordWriters, now: string): Promise<void> {
    await Promise.all([
      ...this.removedLines.map((line) => encounterItems.put({ ...line, deletedAt: now, updatedAt: now })),
      ...[...this.encounters.values()].map((each) => encounters.put(each)),
      ...this.newLines.map((line) => encounterItems.put(line)),
      ...[...this.animals.values()].map((each) => animals.put(each)),
    ]);
  }
}
