import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { BatchClose } from '@/finance/model/batch-close.ts';
import { sortedUniqueIds } from '@/finance/model/batch-close-identity.ts';
import type { Charge } from '@/finance/model/charge.ts';
import { balanceOfCharge, type ChargeBalance, type ChargeRecords } from '@/finance/model/charge-balance.ts';
import type { ClientCredit } from '@/finance/model/receivables.ts';
import { isInForce } from '@/finance/model/supersession.ts';
import { showCrmv } from '@/identity/model/user.ts';
import { joinPresent } from '@/lib/formats.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { nameAnimals, nameFrom } from '@/patients/model/animal-names.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import type { Stores } from '@/store/types.ts';
import type { EncounterPrintDetail } from '../model/batch-dossier/dossier-facts.ts';
import type { PrintSigner } from '../model/print-signer.ts';

const MAX_BATCH_REPLACEMENT_HOPS = 5;

export interface ChargeAccount {
  records: ChargeRecords;
  balance: ChargeBalance;
  /** All of the payer's. */
  credits: readonly ClientCredit[];
}

/** What printed documents read from the database beside the visit on the screen. */
export class PrintRecords {
  private readonly stores: Stores;
  private readonly getDeviceId: () => string | null;

  constructor(stores: Stores, getDeviceId: () => string | null) {
    this.stores = stores;
    this.getDeviceId = getDeviceId;
  }

  /** False only for a number that this device gave and no other one has seen yet. */
  async isEncounterNumberConfirmed(encounterId: string): Promise<boolean> {
    const { syncRecords, outbox, encounters } = this.stores;
    const id = encounterId.trim();
    // A clinic without a server has no device that could have given the same number.
    if (id === '' || !isLinkedToServer()) return true;
    try {
      const syncRecord = await syncRecords.getByEntity('encounters', id);
      if (isNonBlankText(syncRecord?.remoteRevision)) return true;
      const changes = await outbox.listByAggregateId(id);
      const waiting = changes.filter(({ status }) => status !== 'synced');
      if (waiting.some(({ eventType }) => eventType === 'create')) return false;
      // A visit of early versions was stored before it had a number.
      const stamp = (await encounters.getById(id))?.fieldHlc?.['encounterNumber'];
      return waiting.length === 0 || !stamp?.endsWith(`:${this.getDeviceId()}`);
    } catch {
      // Printing goes on, without the mark.
      return true;
    }
  }

  /** The batch that counts now, when the one asked for was replaced or closed anew. */
  async resolveCurrentBatchClose(asked: BatchClose): Promise<BatchClose> {
    const last = await this.followReplacements(asked);
    const visits = visitsKeyOf(last);
    if (visits === '') return last;
    const ofClient = await this.stores.batchCloses.listByClient(last.clientId);
    const latest = ofClient
      .filter((batch) => batch.id !== last.id && isBilled(batch) && visitsKeyOf(batch) === visits)
      .sort((a, b) => timeOf(b) - timeOf(a) || compareCodeUnits(b.executedAt, a.executedAt))[0];
    if (!latest) return last;
    return isBilled(last) && timeOf(latest) <= timeOf(last) ? last : latest;
  }

  /** In the order of the batch; visits that no longer exist are left out. */
  async loadBatchEncounterDetails(
    { encounterIds }: BatchClose,
    printedBy: PrintSigner | undefined,
  ): Promise<EncounterPrintDetail[]> {
    const { encounters, encounterItems } = this.stores;
    const details = await Promise.all(
      encounterIds.map(async (id): Promise<EncounterPrintDetail[]> => {
        const encounter = await encounters.getById(id);
        if (!encounter || encounter.deletedAt) return [];
        const [items, isConfirmed, otherVet] = await Promise.all([
          encounterItems.listByEncounter(id),
          this.isEncounterNumberConfirmed(id),
          this.findOtherVet(encounter, printedBy),
        ]);
        return [
          {
            encounter: await this.withPresentNames(encounter),
            items,
            numberIsProvisional: !isConfirmed,
            preparedAttachments: [],
            otherVet,
          },
        ];
      }),
    );
    return details.flat();
  }

  /** A visit takes over its client's corrected name by itself, but not its animals'. */
  async withPresentNames(encounter: Encounter): Promise<Encounter> {
    const animals = await this.stores.animals.getMany(encounter.animalIds);
    return nameAnimals(encounter, nameFrom(animals.values()));
  }

  /** Also when that veterinarian has left the clinic. Empty where it is who prints. */
  async findOtherVet(encounter: Encounter, printedBy: PrintSigner | undefined): Promise<string> {
    const responsibleId = encounter.responsibleUserId.trim();
    if (responsibleId === '' || responsibleId === printedBy?.userId) return '';
    const responsible = await this.stores.users.getById(responsibleId);
    const registration = showCrmv(responsible?.crmv);
    return registration && joinPresent([responsible?.fullName, registration], ' — ');
  }

  async loadAccount(charge: Charge): Promise<ChargeAccount> {
    const [installments, payments, credits] = await Promise.all([
      this.stores.installments.listByCharge(charge.id),
      this.stores.payments.listByCharge(charge.id),
      this.stores.clientCredits.listByClient(charge.clientId),
    ]);
    const records = { charge, installments, payments, credits };
    const balance = balanceOfCharge(records);
    // On a charge that was cancelled, all installments are part of what happened.
    return { records, balance: isInForce(charge) ? balance : { ...balance, installments }, credits };
  }

  private async followReplacements(asked: BatchClose): Promise<BatchClose> {
    const visited = new Set([asked.id]);
    let current = asked;
    for (let hop = 0; hop < MAX_BATCH_REPLACEMENT_HOPS; hop += 1) {
      const nextId = current.replacedByBatchId || current.supersededByBatchId;
      const next = nextId && !visited.has(nextId) && (await this.stores.batchCloses.getById(nextId));
      if (!next) break;
      visited.add(next.id);
      current = next;
    }
    return current;
  }
}

function isBilled(batch: BatchClose): boolean {
  return batch.status === 'completed' && Boolean(batch.chargeId) && isInForce(batch);
}

function visitsKeyOf({ encounterIds }: BatchClose): string {
  return sortedUniqueIds(encounterIds).join('|');
}

function timeOf({ completedAt, updatedAt, executedAt, createdAt }: BatchClose): number {
  const times = [completedAt, updatedAt, executedAt, createdAt].map((text) => Date.parse(text ?? ''));
  return times.find((time) => !Number.isNaN(time)) ?? 0;
}
