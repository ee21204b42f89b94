/*
 * Keeps the wards and beds of a clinic as two lists in a key-value store. Each edit goes through
 * `change`, which checks the user's permission, opens a transaction, reads both lists and hands
 * them to the edit's own step. That step writes a whole list back, so the reading has to happen in
 * the same transaction: otherwise the later of two edits could overwrite the earlier one. The
 * caller then gets both lists, read again after the write.
 */
import { requirePermission } from '@/identity/model/require-permission.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import {
  BEDS_KEY,
  type Bed,
  normalizeBedList,
  normalizeWardList,
  validateBed,
  validateWard,
  WARDS_KEY,
  type Ward,
} from '../model/wards.ts';

export interface WardsAndBedsLists {
  wards: Ward[];
  beds: Bed[];
}

interface WardsAndBedsDependencies {
  values: Pick<Stores['appStateKV'], 'get' | 'put'>;
  transaction: TransactionRunner;
  /**
   * Asked at each change, so that the permission is that of whoever is signed in then.
   */
  getCurrentUser: () => UserSnapshot | null;
}

/** The places of this clinic, each list as one value that never leaves the device. */
export class WardsAndBeds {
  private readonly deps: WardsAndBedsDependencies;

  constructor(deps: WardsAndBedsDependencies) {
    this.deps = deps;
  }

  async load(): Promise<WardsAndBedsLists> {
    const { values } = this.deps;
    const [wards, beds] = await Promise.all([values.get(WARDS_KEY), values.get(BEDS_KEY)]);
    return { wards: normalizeWardList(wards), beds: normalizeBedList(beds) };
  }

  /** `changes`: what was typed; a new ward has no id yet. */
  saveWard(id: string, changes: Partial<Omit<Ward, 'id'>>) {
    return this.change(async ({ wards }) => {
      const stored = wards.find((ward) => ward.id === id);
      // Later spreads win: defaults, then what is stored, then what was typed. The id comes last,
      // so no change can replace it.
      const ward: Ward = { name: '', type: 'hospital', ...stored, ...changes, id: id || createId('ward') };
      const problem = validateWard(ward);
      if (problem) refuse(problem);
      await this.deps.values.put(WARDS_KEY, replace(wards, { ...ward, name: ward.name.trim() }));
    });
  }

  deleteWard(id: string) {
    return this.change(async ({ wards, beds }) => {
      // Beds name their ward by its id: without the ward they would belong to none.
      if (beds.some(({ wardId }) => wardId === id)) {
        refuse('Não é possível excluir um setor que ainda possui baias. Remova as baias antes.');
      }
      await this.deps.values.put(
        WARDS_KEY,
        wards.filter((ward) => ward.id !== id),
      );
    });
  }

  saveBed(id: string, changes: Partial<Pick<Bed, 'wardId' | 'label'>>) {
    return this.change(async ({ wards, beds }) => {
      const stored = beds.find((bed) => bed.id === id);
      const bed: Bed = {
        wardId: '',
        label: '',
        ...stored,
        ...changes,
        id: id || createId('bed'),
        status: 'available',
      };
      // The wards come from the same read as the beds, so the bed is checked against those that
      // exist now.
      const problem = validateBed(bed, wards);
      if (problem) refuse(problem);
      await this.deps.values.put(BEDS_KEY, replace(beds, { ...bed, label: bed.label.trim() }));
    });
  }

  deleteBed(id: string) {
    return this.change(({ beds }) =>
      this.deps.values.put(
        BEDS_KEY,
        beds.filter((bed) => bed.id !== id),
      ),
    );
  }

  /** Gives both lists as they then are. */
  private change(write: (stored: WardsAndBedsLists) => Promise<void>) {
    return answer(() => {
      requirePermission(this.deps.getCurrentUser(), 'internacao.record.edit');
      return this.deps.transaction.run(async () => {
        await write(await this.load());
        return this.load();
      });
    });
  }
}

/** In its place; a new entry comes last. */
function replace<Entry extends { id: string }>(entries: readonly Entry[], entry: Entry): Entry[] {
  // Changing the second of three entries leaves it second; an id that isn't in the list adds a
  // fourth.
  const isKnown = entries.some(({ id }) => id === entry.id);
  return isKnown ? entries.map((each) => (each.id === entry.id ? entry : each)) : [...entries, entry];
}
