import { type PlainObject, readStringField } from '@/lib/values.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { TEST_PASSWORD } from '../../server/central/test-device.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { History } from './history.ts';
import type { WorkName } from './installation/clinic-work.ts';
import type { Device } from './installation/device.ts';
import type { Version, Work } from './installation/work.ts';

export type SharedWork = readonly { name: WorkName; share: number }[];

const WORK = [
  { name: 'clients', share: 4 },
  { name: 'animals', share: 4 },
  { name: 'encounters', share: 6 },
  { name: 'encounterItems', share: 4 },
  { name: 'products', share: 3 },
  { name: 'charges', share: 3 },
  { name: 'payments', share: 1 },
  { name: 'agendaAppointments', share: 3 },
  { name: 'company', share: 1 },
  { name: 'users', share: 1 },
  { name: 'legalAcceptances', share: 1 },
] as const satisfies SharedWork;

/** Of these there are stories in which people do nothing else. */
type WorkWithStories = 'visits' | 'stock';

/** All other kinds, which later stories write too: a new one belongs here. */
const FURTHER_SHARES: Record<Exclude<WorkName, (typeof WORK)[number]['name'] | WorkWithStories>, number> = {
  // The most that several people do to one record at once.
  hospitalizations: 4,
  ...{ covers: 1, vaccineRecords: 1, prescriptions: 1, reproducaoFichas: 1, serviceRecords: 1, exams: 1 },
  ...{ inventoryMovements: 1, purchaseOrders: 1, xmlImports: 1, suppliers: 1, payableTitles: 1 },
  ...{ installments: 1, batchCloses: 1, clientCredits: 1, notasFiscais: 1, notasFiscaisItems: 1 },
};

const FURTHER_WORK = Object.entries(FURTHER_SHARES).map(([name, share]) => ({ name, share }));

type Choice = 'keepLocal' | 'acceptRemote' | 'dismiss';

/** Somebody at work on a device of a clinic. */
export interface Member {
  readonly device: Device;
  readonly clinic: string;
}

/** What the people of the clinics do, as chance has it. */
export class People {
  readonly #random: SeededRandom;
  readonly #history: History;
  #textCount = 0;

  readonly #work: SharedWork;

  constructor(random: SeededRandom, history: History, work: SharedWork = WORK) {
    this.#work = work;
    this.#random = random;
    this.#history = history;
  }

  async registerAna({ device, clinic }: Member): Promise<void> {
    const registration = await device.run(({ container, createClinicWork, ANA }) =>
      createClinicWork(container).clients.save(ANA, `${clinic}-0`, 0),
    );
    if (registration) this.#history.remember(`${clinic} clients ${registration.id}`, registration);
  }

  /** Adds, changes or deletes a record. */
  async edit(member: Member, window = 0): Promise<void> {
    await this.#change(member, this.#random.pickByShare(this.#work).name, window);
  }

  async editFurtherKind(member: Member): Promise<void> {
    await this.#change(member, this.#random.pickByShare(FURTHER_WORK).name, 0);
  }

  async #change({ device, clinic }: Member, name: string, window: number): Promise<void> {
    const random = this.#random;
    this.#textCount += 1;
    const text = `${clinic}-${this.#textCount}`;
    const [isNew, isDeletion] = [random.chance(0.3), random.chance(0.1)];
    const [choice, variety] = [random.next(), random.next()];
    const outcome = await device.run(async ({ container, createClinicWork }) => {
      const work = new Map(Object.entries<Work>(createClinicWork(container))).get(name);
      if (!work) throw new Error(`Nobody works on ${name}.`);
      const ids = (await work.listIds()).sort();
      const id = isNew ? null : (ids[Math.floor(choice * ids.length)] ?? null);
      const isDeletable = id !== null && isDeletion && work.delete;
      return { edit: await (isDeletable ? work.delete?.(id) : work.save(id, text, variety)) };
    }, window);
    if (outcome?.edit) this.#history.remember(`${clinic} ${name} ${outcome.edit.id}`, outcome.edit);
    if (outcome === null) this.#history.rememberInterruption(text);
  }

  /**
   * Chooses between the two versions of each held edit. Nobody discards a quarantine: that leaves the device with
   * a version of its own, on purpose.
   */
  async choose(
    { device, clinic }: Member,
    choices: readonly Choice[] = ['keepLocal', 'acceptRemote', 'dismiss'],
  ): Promise<void> {
    await device.run(async ({ container }) => {
      const { conflictResolutionService } = container;
      for (const conflict of await conflictResolutionService.list()) {
        const choice = this.#random.pick(choices);
        if (conflict.aggregateType === 'encounters') this.#history.offer(conflict);
        const record = `${clinic} ${WORK_NAMES[conflict.aggregateType] ?? conflict.aggregateType} ${conflict.aggregateId}`;
        if (choice === 'dismiss') await conflictResolutionService.dismiss(conflict);
        else if (await isAccepted(conflictResolutionService[choice](conflict))) {
          const { localRecord, remoteRecord } = conflict;
          const rejected = choice === 'keepLocal' ? remoteRecord : localRecord;
          this.#history.reject(record, versionOf(conflict, rejected));
        }
      }
    });
  }

  /** Sends everything again that was given up or put off. */
  async clearQuarantine({ device }: Member): Promise<void> {
    await device.run(async ({ container }) => {
      const { quarantine, catalogReviews } = container;
      for (const record of await quarantine.listQuarantinedRecords()) {
        await quarantine.requeueQuarantinedRecord(record);
      }
      for (const review of await catalogReviews.listCatalogConflictReviews()) {
        await catalogReviews.requeueCatalogLocalVersion(review, 'ana');
      }
    });
  }

  /** That of the other clinic empties the device, unless something there is still to be sent. */
  async signIn({ device }: Member, clinic: string): Promise<void> {
    const account = { login: `ana@${clinic}`, password: TEST_PASSWORD, deviceId: device.name };
    await device.run(({ container }) => container.serverSignIn.loginExistingAccount(account));
    device.closeOtherWindows();
  }
}

/** False when a sync has settled the conflict since the list was read. */
async function isAccepted(choice: Promise<void>): Promise<boolean> {
  try {
    await choice;
    return true;
  } catch (failure) {
    if (String(failure).includes('já foi resolvido')) return false;
    throw failure;
  }
}

function versionOf({ aggregateType }: SyncConflictRecord, record: PlainObject | null): Version {
  return readVersion(WORK_NAMES[aggregateType] ?? aggregateType, record ?? {});
}

/** Kinds that the server knows by another name than their work here. */
const WORK_NAMES: Readonly<Record<string, string>> = { reproducao: 'reproducaoFichas' };

/** Where people write, in records that have no notes. */
const TEXT_FIELDS: Readonly<Record<string, string>> = {
  encounters: 'locationNote',
  users: 'fullName',
  clientCredits: 'reason',
  inventoryMovements: 'note',
  prescriptions: 'animalName',
  notasFiscais: 'observacoes',
  notasFiscaisItems: 'descricao',
  reproducaoFichas: 'observacoes',
  xmlImports: 'reviewNotes',
};

/** What somebody wrote last into the record. */
export function readVersion(kind: string, record: PlainObject): Version {
  const field = TEXT_FIELDS[kind] ?? 'notes';
  return { text: readStringField(record, field), updatedAt: readStringField(record, 'updatedAt') };
}
