import { type EncounterItem, sortByEntry } from '@/encounters/domain/model/item.ts';
import { groupBy } from '@/lib/group-by.ts';
import { encounterItemMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class EncounterItemsRepository extends EntityRepository<'encounterItems', EncounterItem> {
  constructor() {
    super('encounterItems', encounterItemMapper);
  }

  /** Editors build their lines anew at every save; when a line was first entered must not change with that. */
  override async upsert(item: EncounterItem): Promise<void> {
    const stored = await this.getById(item.id);
    await super.upsert(stored ? { ...item, createdAt: stored.createdAt } : item);
  }

  async listByEncounter(encounterId: string): Promise<EncounterItem[]> {
    return sortByEntry((await this.listWhere('encounterId', encounterId)).filter(isNotDeleted));
  }

  /** Those of many visits, by visit: a query for each would take a list of ten years seconds. */
  async listByEncounters(encounterIds: readonly string[]): Promise<Map<string, EncounterItem[]>> {
    const items = await this.listWhereAny('encounterId', encounterIds);
    return groupBy(sortByEntry(items.filter(isNotDeleted)), ({ encounterId }) => encounterId);
  }

  /** All visits' lines of one product, service or exam. */
  async listByCatalogItem(catalogItemId: string): Promise<EncounterItem[]> {
    return (await this.listWhere('catalogItemId', catalogItemId)).filter(isNotDeleted);
  }

  /** Deletes the rows themselves, those of removed lines included. */
  async removeByEncounter(encounterId: string): Promise<void> {
    await this.table.where('encounterId').equals(encounterId).delete();
  }
}
