import { createId } from '@/lib/ids.ts';
import type { Stores, TransactionRunner } from '@/store/types.ts';
import { createEncounterRecord, type Encounter } from '../model/encounter.ts';
import {
  type EncounterNumberSequenceState,
  encounterNumberSequenceKey,
  nextEncounterNumber,
  parseEncounterNumberSequence,
} from '../model/encounter-number.ts';

interface CreateEncounterDependencies {
  stores: Pick<Stores, 'encounters' | 'appStateKV'>;
  /** Over encounters and the numbering's state: no two windows may take the same number. */
  transaction: TransactionRunner;
}

export interface NewEncounterInput {
  userId: string;
  intent: 'quote' | 'in_progress';
}

export class CreateEncounterUseCase {
  private readonly deps: CreateEncounterDependencies;

  constructor(deps: CreateEncounterDependencies) {
    this.deps = deps;
  }

  /**
   * A draft without a number: files and lines can be attached to it at once. It is stored on this device alone, or
   * every visit that somebody began and gave up would reach all the others.
   */
  async execute({ userId, intent }: NewEncounterInput): Promise<Encounter> {
    const responsibleUserId = userId.trim();
    if (!responsibleUserId) throw new Error('Usuário responsável é obrigatório para criar atendimento.');
    const draft = createEncounterRecord('', '', responsibleUserId, {
      encounterNumber: '',
      initialStatus: intent === 'quote' ? 'quote' : 'in_progress',
    });
    const encounter = { ...draft, id: createId('encounter') };
    await this.deps.stores.encounters.upsert(encounter);
    return encounter;
  }

  /** For the first save, right before storing. A save that fails then leaves a gap, never the same number twice. */
  async reserveNumberForCommit(encounterId: string): Promise<string> {
    const { stores, transaction } = this.deps;
    const now = new Date();
    const year = now.getFullYear();
    const key = encounterNumberSequenceKey(year);
    const isOfYear = (number: string) => parseEncounterNumberSequence(number, year) > 0;
    const next = await transaction.run(async (): Promise<EncounterNumberSequenceState> => {
      const [state, numbers] = await Promise.all([
        stores.appStateKV.get(key),
        stores.encounters.listLastNumbers(`ATD-${year}-`, isOfYear),
      ]);
      const taken = nextEncounterNumber(encounterId, { state, numbers }, now);
      await stores.appStateKV.put(key, taken);
      return taken;
    });
    return next.lastEncounterNumber;
  }
}
