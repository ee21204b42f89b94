import { answer } from '@/lib/refusal.ts';
import type { Animal } from '../model/animal.ts';
import {
  type AnimalCatalogs,
  normalizeOptionList,
  type SharedOptionList,
  type SharedOptionLists,
} from '../model/animal-catalogs.ts';
import {
  type AnimalOptionChange,
  type AnimalOptionKind,
  addAnimalOption,
  listAnimalOptions,
  removeAnimalOption,
  renameAnimalOption,
} from '../model/animal-options.ts';

/** The clinic's option lists as they are stored now. Screens hold copies that may be older. */
export interface StoredCatalogs {
  read(): Promise<AnimalCatalogs>;
  write(catalogs: AnimalCatalogs): Promise<void>;
}

/** The breeds and coats that the animal form offers. `animals` are all of the clinic's. */
export class AnimalOptionLists implements SharedOptionLists {
  private readonly stored: StoredCatalogs;

  constructor(stored: StoredCatalogs) {
    this.stored = stored;
  }

  addCatalogOption(kind: AnimalOptionKind, value: string, animals: readonly Animal[]) {
    return this.change(kind, (catalogs) =>
      addAnimalOption(kind, catalogs[kind], listAnimalOptions(kind, catalogs, animals), value),
    );
  }

  updateCatalogOption(
    kind: AnimalOptionKind,
    names: { from: string; to: string },
    animals: readonly Animal[],
  ) {
    return this.change(kind, (catalogs) =>
      renameAnimalOption(kind, catalogs[kind], listAnimalOptions(kind, catalogs, animals), names),
    );
  }

  removeCatalogOption(kind: AnimalOptionKind, value: string, animals: readonly Animal[]) {
    return this.change(kind, (catalogs) => removeAnimalOption(kind, catalogs[kind], animals, value));
  }

  changeList(kind: SharedOptionList, change: (options: readonly string[]) => string[]) {
    return this.change(kind, (catalogs) => ({ options: change(catalogs[kind]), feedback: '' }));
  }

  /** All lists lie in one value: written from a screen's copy, it would undo what other screens changed. */
  private change(kind: SharedOptionList, change: (catalogs: AnimalCatalogs) => AnimalOptionChange) {
    return answer(async () => {
      const stored = await this.stored.read();
      const { options, feedback } = change(stored);
      const catalogs: AnimalCatalogs = { ...stored, [kind]: normalizeOptionList(options) };
      await this.stored.write(catalogs);
      return { catalogs, feedback };
    });
  }
}
