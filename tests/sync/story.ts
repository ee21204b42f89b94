import type { PlainObject } from '@/lib/values.ts';
import { readStringField } from '@/lib/values.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { SeededRandom } from '../support/clinic/random.ts';
import type { WorkName } from './clinic-work.ts';
import { type RegisteredDevice, registerClinics } from './clinics.ts';
import { Device } from './device.ts';
import type { Version } from './edit.ts';
import { FragileServer } from './fragile-server.ts';
import { History } from './history.ts';
import { PoorNetwork } from './poor-network.ts';

const WORK: readonly { name: WorkName; share: number }[] = [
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
];

const MINUTE = 60_000;

interface Member {
  device: Device;
  clinic: string;
}

/** Some days of two clinics whose devices, network and server fail all the time. */
export class Story {
  readonly history = new History();
  readonly members: Member[];
  readonly newcomers: Member[];
  readonly network: PoorNetwork;
  readonly problems: string[] = [];
  readonly #random: SeededRandom;
  readonly #clock = { now: Date.parse('2026-03-10T13:00:00Z') };
  readonly #server: FragileServer;
  #textCount = 0;
  /** Their cycle waits for the network: another one would wait for it. */
  readonly #syncing = new Set<Device>();
  operations = 0;

  static async begin(seed: number): Promise<Story> {
    const { folder, devices } = await registerClinics();
    const random = new SeededRandom(seed);
    return new Story(random, devices, (clock) => new FragileServer(folder, clock, random));
  }

  private constructor(
    random: SeededRandom,
    devices: readonly RegisteredDevice[],
    startServer: (clock: { now: number }) => FragileServer,
  ) {
    this.#random = random;
    this.#server = startServer(this.#clock);
    const clock = this.#clock;
    this.network = new PoorNetwork({
      server: this.#server,
      clock,
      random,
      meanwhile: (device) => this.#meanwhile(device),
    });
    const members = devices.map(({ name, clinic, tenantId, deviceKey }, index): Member => {
      const texts = [
        ['erp:sync:device-key', deviceKey],
        ['erp:sync:device-id', name],
        ['erp:sync:tenant-id', tenantId],
      ] as const;
      const device = new Device(name, {
        clock,
        texts,
        seed: random.between(1, 1e9) + index,
        fetch: (from, request) => this.network.carry(from, request),
      });
      return { device, clinic };
    });
    const isNewcomer = ({ device }: Member) => device.name.endsWith('new');
    this.members = members.filter((member) => !isNewcomer(member));
    this.newcomers = members.filter(isNewcomer);
  }

  async happen(steps: number): Promise<void> {
    const random = this.#random;
    await this.#registerClients();
    this.network.troublePercent = random.pick([0, 10, 30]);
    for (const { device } of this.members) {
      device.clockError = random.chance(0.5) ? 0 : random.between(-10 * MINUTE, 10 * MINUTE);
    }
    for (let step = 0; step < steps; step += 1) {
      this.operations += 1;
      this.#clock.now += random.between(1, random.pick([50, 5_000, 2 * MINUTE]));
      await this.#takeStep(random.pick(this.members));
    }
  }

  /** Everything works again, and everybody syncs until nothing moves any more. */
  async settle(): Promise<void> {
    this.network.troublePercent = 0;
    this.network.offline.clear();
    await this.network.deliverStrays();
    for (let round = 1, quietRounds = 0; quietRounds < 2; round += 1) {
      if (round > 20) {
        this.problems.push('The devices never come to rest.');
        return;
      }
      const before = this.network.pushes;
      let open = 0;
      for (const member of this.members) {
        this.#clock.now += 20 * MINUTE;
        await this.sync(member.device);
        await this.#resolve(member, true);
        open += (await member.device.run(({ container }) => container.outbox.countOpen())) ?? 1;
      }
      quietRounds = open === 0 && this.network.pushes === before ? quietRounds + 1 : 0;
    }
  }

  async sync(device: Device): Promise<void> {
    if (this.#syncing.has(device)) return;
    this.#syncing.add(device);
    await device
      .run(({ container }) => container.syncEngine.runRemoteSyncCycle(() => {}, 'manual-test'))
      .catch((failure: unknown) => {
        if (this.network.troublePercent === 0) this.problems.push(`${device.name} can't sync: ${failure}`);
      });
    this.#syncing.delete(device);
  }

  /** The client whom all other records name. */
  async #registerClients(): Promise<void> {
    for (const { device, clinic } of this.members.filter(({ device }) => device.name.endsWith('1'))) {
      await device.run(({ container, createClinicWork }) =>
        createClinicWork(container).clients.save('client_ana', `${clinic}-0`, 0),
      );
      await this.sync(device);
    }
  }

  async #takeStep(member: Member): Promise<void> {
    const random = this.#random;
    const { device } = member;
    const chance = random.next();
    if (chance < 0.55) return this.#edit(member);
    if (chance < 0.82) return this.#syncAndWork(member);
    if (chance < 0.88) return this.#resolve(member, false);
    if (chance < 0.92) return device.crash(random.between(0, 40));
    if (chance < 0.93) return this.#server.crash();
    if (chance < 0.95) return this.network.deliverStrays();
    if (this.network.offline.delete(device)) return;
    if (this.network.troublePercent > 0) this.network.offline.add(device);
  }

  /** The database works on both at once. */
  async #syncAndWork(member: Member): Promise<void> {
    const syncing = this.sync(member.device);
    if (this.#random.chance(0.5)) {
      for (let turn = this.#random.between(0, 200); turn > 0; turn -= 1) await nextTurn();
      await this.#edit(member);
    }
    await syncing;
  }

  async #meanwhile(device: Device): Promise<void> {
    if (this.#syncing.size > 2) return;
    const random = this.#random;
    const own = this.members.find((member) => member.device === device);
    if (own && random.chance(0.1)) await this.#edit(own);
    if (random.chance(0.05)) {
      const others = this.members.filter((member) => member.device !== device);
      const other = random.pick(others);
      await this.#edit(other);
      await this.sync(other.device);
    }
  }

  async #edit({ device, clinic }: Member): Promise<void> {
    const random = this.#random;
    const { name } = random.pickByShare(WORK);
    this.#textCount += 1;
    const text = `${clinic}-${this.#textCount}`;
    const variety = random.next();
    const [isNew, isDeletion, choice] = [random.chance(0.3), random.chance(0.1), random.next()];
    let wasRefused = false;
    const edit = await device.run(async ({ container, createClinicWork }) => {
      const work = createClinicWork(container)[name];
      const ids = (await work.listIds()).sort();
      const id = isNew ? null : (ids[Math.floor(choice * ids.length)] ?? null);
      const saved =
        id && isDeletion && work.delete ? await work.delete(id) : await work.save(id, text, variety);
      wasRefused = saved === null;
      return saved;
    });
    if (edit) this.history.remember(`${clinic} ${name} ${edit.id}`, edit);
    else if (!wasRefused) this.history.rememberInterruption(text);
  }

  async #resolve({ device, clinic }: Member, isLast: boolean): Promise<void> {
    const random = this.#random;
    const choices = isLast ? ['keepLocal', 'acceptRemote'] : ['keepLocal', 'acceptRemote', 'dismiss'];
    await device.run(async ({ container }) => {
      const { syncConflictStore, conflictResolutionService, quarantine, catalogReviews } = container;
      for (const conflict of await syncConflictStore.list()) {
        const choice = random.pick(choices);
        const record = `${clinic} ${conflict.aggregateType} ${conflict.aggregateId}`;
        const rejected = choice === 'keepLocal' ? conflict.remoteRecord : conflict.localRecord;
        if (choice === 'keepLocal') await conflictResolutionService.keepLocal(conflict);
        else if (choice === 'acceptRemote') await conflictResolutionService.acceptRemote(conflict);
        else await conflictResolutionService.dismiss(conflict);
        if (choice !== 'dismiss') this.history.reject(record, versionOf(conflict, rejected));
      }
      if (!isLast) return;
      for (const record of await quarantine.listQuarantinedRecords()) {
        await quarantine.requeueQuarantinedRecord(record);
      }
      for (const review of await catalogReviews.listCatalogConflictReviews()) {
        await catalogReviews.requeueCatalogLocalVersion(review, 'ana');
      }
    });
  }
}

function versionOf({ aggregateType }: SyncConflictRecord, record: PlainObject | null): Version {
  const field = aggregateType === 'encounters' ? 'locationNote' : 'notes';
  return {
    text: readStringField(record ?? {}, field),
    updatedAt: readStringField(record ?? {}, 'updatedAt'),
  };
}

function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    setImmediate(resolve);
  });
}
