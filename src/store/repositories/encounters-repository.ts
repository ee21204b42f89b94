import { type Encounter, isListedEncounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterStatus } from '@/encounters/domain/model/status.ts';
import { encounterMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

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

  async listByAnimal(animalId: string): Promise<Encounter[]> {
    return (await this.listWhere('animalIds', animalId)).filter(isNotDeleted);
  }

  async listByStatus(status: EncounterStatus): Promise<Encounter[]> {
    return (await this.listWhere('status', status)).filter(isNotDeleted);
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
