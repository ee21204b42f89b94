import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { encounterMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

/** A save must not wait until the numbers of ten years are read. */
const NUMBERS_AT_ONCE = 5000;

export class EncountersRepository extends EntityRepository<'encounters', Encounter> {
  constructor() {
    super('encounters', encounterMapper);
  }

  protected override isListed(encounter: Encounter): boolean {
    return isListedEncounter(encounter);
  }

  async listByClient(clientId: string): Promise<Encounter[]> {
    return (await this.listWhere('clientId', clientId)).filter(isNotDeleted);
  }

  /** Those without a number and deleted ones included. */
  async listAllByClient(clientId: string): Promise<Encounter[]> {
    return this.listWhere('clientId', clientId);
  }

  /** Those without a number included. */
  async listByResponsible(userId: string): Promise<Encounter[]> {
    return (await this.listWhere('responsibleUserId', userId)).filter(isNotDeleted);
  }

  async listByAnimal(animalId: string): Promise<Encounter[]> {
    const found = (await this.listWhere('animalIds', animalId)).filter(isNotDeleted);
    const masterOf = ({ groupMeta }: Encounter) => groupMeta.masterEncounterId ?? '';
    const masters = await this.getMany(found.map(masterOf));
    return found.filter((part) => {
      const { animalIds, vitalSigns } = masters.get(masterOf(part)) ?? part;
      // Taken out of the visit while somebody else closed it, it would keep another one's diagnosis. Measured, it was seen.
      return animalIds.includes(animalId) || animalId in vitalSigns;
    });
  }

  async listByStatus(status: EncounterStatus): Promise<Encounter[]> {
    return (await this.listWhere('status', status)).filter(isNotDeleted);
  }

  /**
   * The listed visits of which the date, as it is stored, lies between the two. Those without a date come with them:
   * other fields tell when they were.
   */
  async listByDate(first: string, last: string): Promise<Encounter[]> {
    const dates = this.table.where('encounterDate');
    const [dated, blank, openedKeys] = await Promise.all([
      dates.between(first, last, true, true).toArray(),
      dates.equals('').toArray(),
      this.table.where('openedAt').between(first, last, true, true).primaryKeys(),
    ]);
    const known = new Set([...dated, ...blank].map(({ id }) => id));
    const others = await this.table.bulkGet(openedKeys.filter((id) => !known.has(id)));
    const undated = others.filter((row) => row !== undefined).filter((row) => !row.encounterDate);
    return this.toEntities([...dated, ...blank, ...undated]).filter(isListedEncounter);
  }

  /**
   * Of the numbers that begin so, those among which the highest is. Some were typed in lower case or with blanks
   * before them: the index keeps each of these writings apart.
   */
  async listLastNumbers(prefix: string, isNumber: (encounterNumber: string) => boolean): Promise<string[]> {
    const isCounted = (row: Encounter) => isNotDeleted(row) && isNumber(row.encounterNumber);
    const numbers = this.table.where('encounterNumber');
    const lastOfEach = writingsOf(prefix).map((written) =>
      numbers.startsWith(written).reverse().filter(isCounted).limit(1).toArray(),
    );
    const afterBlanks = numbers.between('\t', '!').filter(isCounted).toArray();
    return (await Promise.all([...lastOfEach, afterBlanks])).flat().map((row) => row.encounterNumber);
  }

  /** Read off the index alone: deleted encounters count, and so does each animal's part of a shared visit. */
  async countByStatus(status: EncounterStatus): Promise<number> {
    return this.table.where('status').equals(status).count();
  }

  /** The number of every numbered visit, by its id: read off the index, in a fraction of the time. */
  async listNumbers(): Promise<Map<string, string>> {
    const numbers = new Map<string, string>();
    let from = '';
    let known = -1;
    while (numbers.size > known) {
      known = numbers.size;
      const next = this.table.where('encounterNumber').aboveOrEqual(from).limit(NUMBERS_AT_ONCE);
      await next.eachKey((number, { primaryKey }) => {
        from = String(number);
        numbers.set(String(primaryKey), from);
      });
    }
    return numbers;
  }
}

/** "ATD", "ATd", "AtD" and so on. */
function writingsOf(prefix: string): string[] {
  return [...prefix].reduce(
    (written, letter) =>
      [...new Set([letter.toUpperCase(), letter.toLowerCase()])].flatMap((form) =>
        written.map((before) => before + form),
      ),
    [''],
  );
}
