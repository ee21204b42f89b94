import { createId } from '@/lib/ids.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters } from '@/store/types.ts';
import { joinTexts } from '@/sync/model/record-parts.ts';
import type { Client } from '../model/client.ts';
import { findSameClient } from '../model/client-duplicates.ts';
import { applyClientForm, type ClientForm } from '../model/client-form.ts';
import { findClientRefusal, type UserPermissions } from '../model/edit-permissions.ts';
import type { ClientRenames } from './client-renames.ts';

export interface SaveClientInput {
  /** The client that the form was opened for; without one, a new client is registered. */
  edited?: Client | undefined;
  /** What was typed. */
  changes: Partial<ClientForm>;
  /** Those that the screen shows: a new client may be one of them. */
  clients: readonly Client[];
  userPermissions: UserPermissions;
}

/** Saves the form of the clients screen. An edit only ever changes the client that it was opened for. */
export class SaveClientUseCase {
  private readonly records: Pick<RecordWriters, 'clients'>;
  private readonly renames: ClientRenames;

  constructor(records: Pick<RecordWriters, 'clients'>, renames: ClientRenames) {
    this.records = records;
    this.renames = renames;
  }

  execute({ edited, changes, clients, userPermissions }: SaveClientInput) {
    return answer(async () => {
      const refusal = findClientRefusal(userPermissions);
      if (refusal) refuse(refusal);
      // A new client whom the clinic already has is updated: nothing gets lost that was left out this time.
      const known = edited ?? findSameClient(clients, applyClientForm(undefined, changes));
      const id = known?.id ?? createId('client');
      this.renames.announce(id);
      const record = await this.records.clients.change(id, (stored = known) => {
        if (edited) return { ...applyClientForm(stored, changes), id };
        // Whoever enters a client anew hasn't read what the clinic noted about them.
        const notes = joinTexts(stored?.notes ?? '', changes.notes ?? '');
        return { ...applyClientForm(stored, { status: 'ativo', ...changes, notes }), id };
      });
      // Not waited for: the client is saved, and that is what the user has to see.
      this.renames.carryOver(id);
      return { record, isNew: !known };
    });
  }
}
