import { compareCodeUnits } from '@/lib/sorting.ts';
import type { PlainObject } from '@/lib/values.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import {
  HOSPITALIZATIONS_KEY,
  type Hospitalization,
  normalizeHospitalizationList,
} from '../model/hospitalization.ts';

export interface HospitalizationsDependencies {
  values: Pick<Stores['appStateKV'], 'get' | 'put'>;
  transaction: TransactionRunner;
}

/** The clinic's stays, the whole list as one stored value. */
export class Hospitalizations {
  private readonly deps: HospitalizationsDependencies;

  constructor(deps: HospitalizationsDependencies) {
    this.deps = deps;
  }

  /** The newest admission first. */
  async loadHospitalizations(): Promise<Hospitalization[]> {
    const stored = normalizeHospitalizationList(await this.deps.values.get(HOSPITALIZATIONS_KEY));
    return stored.sort(byAdmission);
  }

  /** Takes over the stay of another device unless the one stored here is newer. */
  async applyRemoteHospitalization(record: PlainObject): Promise<void> {
    const [pulled] = normalizeHospitalizationList([record]);
    if (!pulled) return;
    await this.deps.transaction.run(async () => {
      const stored = await this.loadHospitalizations();
      const own = stored.find(({ id }) => id === pulled.id);
      if (own && own.updatedAt > pulled.updatedAt) return;
      const others = stored.filter((stay) => stay !== own);
      await this.deps.values.put(HOSPITALIZATIONS_KEY, [pulled, ...others].sort(byAdmission));
    });
  }
}

function byAdmission(a: Hospitalization, b: Hospitalization): number {
  return compareCodeUnits(b.admittedAt, a.admittedAt);
}
