/*
 * Carries a client's present name into the records that hold a copy of it. The stored records are
 * changed in one transaction, and the appointments only follow once it has ended. Copies that
 * already bear the right name are skipped, so a repeated run takes up what is still outdated.
 */
import { isNonBlankText } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { Animal } from '../model/animal.ts';
import type { AppointmentMover } from '../model/appointment-mover.ts';
import { type Client, clientDisplayName } from '../model/client.ts';
import { isOwnerMisnamed, withOwner } from '../model/owner-shares.ts';

type NamingKind = 'animals' | 'encounters' | 'charges' | 'installments' | 'clientCredits' | 'batchCloses';

export interface RefreshClientNamesDependencies {
  stores: Pick<Stores, 'clients' | NamingKind>;
  records: Pick<RecordWriters, NamingKind>;
  transaction: TransactionRunner;
  agenda: AppointmentMover;
}

interface FoundCopies {
  animals: readonly Animal[];
  /**
   * Only this client's appointments belong here: names alone are compared, so one of another
   * client would seem misnamed.
   */
  booked: readonly Pick<NamesClient, 'clientName'>[];
}

interface NamesClient {
  id: string;
  clientName: string;
}

/**
 * Animals, encounters, bills and appointments carry a copy of their client's name. Drafts without a number get it when they are
 * saved.
 */
export class RefreshClientNamesUseCase {
  private readonly deps: RefreshClientNamesDependencies;

  constructor(deps: RefreshClientNamesDependencies) {
    this.deps = deps;
  }

  /** `found` is for many clients at a time: all animals and appointments would be read for each. */
  async execute(clientId: string, found?: FoundCopies): Promise<void> {
    const { transaction, agenda } = this.deps;
    const client = await transaction.run(() => this.renameRecords(clientId, found?.animals));
    if (!client) return;
    const name = clientDisplayName(client);
    // Without `found` nothing is known of the appointments, so they are handed on regardless; an
    // empty `booked` skips them.
    const isMisnamed = !found || found.booked.some(({ clientName }) => clientName !== name);
    // The appointments stay with the same client: source and target have one id, and only the name
    // differs.
    if (isMisnamed) await agenda.moveAppointments(clientId, { id: clientId, name });
  }

  private async renameRecords(clientId: string, found?: readonly Animal[]): Promise<Client | undefined> {
    const { stores, records } = this.deps;
    const client = await stores.clients.getById(clientId);
    if (!client) return undefined;
    const owner = { id: clientId, name: clientDisplayName(client) };
    for (const animal of found ?? (await stores.animals.listOwnedBy(clientId))) {
      if (!isOwnerMisnamed(animal, owner)) continue;
      // The owner is replaced in the record as it stands at the time of writing, since the animals
      // in `found` may have been read earlier.
      await records.animals.carryOver(animal.id, (latest) => withOwner(latest, clientId, owner));
    }
    const encounters = await stores.encounters.listByClient(clientId);
    const numbered = encounters.filter(({ encounterNumber }) => isNonBlankText(encounterNumber));
    await rename(numbered, records.encounters, owner.name);
    // A reminder would greet the client by the name that was typed wrong.
    await rename(await stores.charges.listByClient(clientId), records.charges, client.name);
    await rename(await stores.installments.listByClient(clientId), records.installments, client.name);
    await rename(await stores.clientCredits.listByClient(clientId), records.clientCredits, client.name);
    await rename(await stores.batchCloses.listByClient(clientId), records.batchCloses, client.name);
    return client;
  }
}

/**
 * Writes only the copies whose name differs, one after the other. The name is set on the stored
 * record that the writer passes in, not on the listed copy, so its other fields stay as they are.
 */
async function rename<Kind extends NamesClient>(
  copies: readonly Kind[],
  writer: RecordWriter<Kind>,
  clientName: string,
): Promise<void> {
  for (const copy of copies) {
    if (copy.clientName === clientName) continue;
    await writer.carryOver(copy.id, (stored) => ({ ...stored, clientName }));
  }
}
