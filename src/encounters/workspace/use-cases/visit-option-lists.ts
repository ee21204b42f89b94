/*
 * Adds, renames and removes options through `changeList`, whose callback gets the present list and
 * returns the new one, or refuses with a message from `REFUSALS`. Adding and renaming look for
 * clashes among the options on screen, while removing first searches the stored visits.
 */
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { SharedOptionLists } from '@/patients/model/animal-catalogs.ts';
import { isSameOption } from '@/patients/model/animal-options.ts';
import type { Stores } from '@/store/types.ts';

/** The clinic's lists that visits choose from. */
export type VisitOptionKind = 'encounterTags' | 'locations';

const REFUSALS = {
  encounterTags: {
    known: 'Etiqueta já cadastrada.',
    used: 'Não é possível excluir etiqueta já utilizada em atendimentos.',
  },
  locations: {
    known: 'Local já cadastrado.',
    used: 'Não é possível excluir local já utilizado em atendimentos.',
  },
} as const;

/** `offered` are the options on screen: the clinic's, and what the open visit carries. */
export class VisitOptionLists {
  private readonly stores: Pick<Stores, 'encounters'>;
  private readonly lists: SharedOptionLists;

  constructor(stores: Pick<Stores, 'encounters'>, lists: SharedOptionLists) {
    this.stores = stores;
    this.lists = lists;
  }

  add(kind: VisitOptionKind, value: string, offered: readonly string[]) {
    return this.lists.changeList(kind, (options) => {
      if (offered.some(isSameOption(value))) refuse(REFUSALS[kind].known);
      return [...options, value];
    });
  }

  /** Another case or other accents are another writing of the same option. */
  rename(kind: VisitOptionKind, { from, to }: { from: string; to: string }, offered: readonly string[]) {
    return this.lists.changeList(kind, (options) => {
      const isOld = isSameOption(from);
      // A mere respelling, such as "haras" to "Haras", would clash with itself among the offered
      // options, so it is let through first.
      if (!isOld(to) && offered.some(isSameOption(to))) refuse(REFUSALS[kind].known);
      return options.map((option) => (isOld(option) ? to : option));
    });
  }

  async remove(kind: VisitOptionKind, value: string) {
    // Searched beforehand, since the search is asynchronous and the callback has to return its
    // list at once.
    const isUsed = await this.isInUse(kind, value);
    return this.lists.changeList(kind, (options) => {
      if (isUsed) refuse(REFUSALS[kind].used);
      return options.filter((option) => !isSameOption(value)(option));
    });
  }

  private async isInUse(kind: VisitOptionKind, value: string): Promise<boolean> {
    const isValue = isSameOption(value);
    // A visit has several tags but one location, which is wrapped in an array so that both take
    // the same path; blank ones are dropped before comparing.
    const carries = ({ tags, location }: Encounter) =>
      (kind === 'encounterTags' ? tags : [location]).filter(isNonBlankText).some(isValue);
    // Goes page by page and stops at the first visit that carries the option.
    for await (const encounters of this.stores.encounters.pages()) {
      if (encounters.some(carries)) return true;
    }
    return false;
  }
}
