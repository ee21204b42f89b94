/*
 * Plays a random but repeatable story of people, devices, a network and a server. begin registers
 * the clinics and connects the parts, happen draws one event after another, and settle repairs the
 * network and syncs until nothing is left to send; only then is a comparison of the devices
 * meaningful. The people, the network and the server share one random generator and one clock with
 * the story. Every additional draw therefore shifts all later ones, and an old seed then tells
 * another story.
 */
import { vi } from 'vitest';
import { SeededRandom } from '../support/clinic/random.ts';
import { type RegisteredDevice, registerClinics } from './clinics.ts';
import { FragileServer } from './fragile-server.ts';
import { History } from './history.ts';
import type { Backup } from './installation/backup.ts';
import { Device } from './installation/device.ts';
import { type Member, People, type SharedWork } from './people.ts';
import { PoorNetwork } from './poor-network.ts';

const BEGINNING = Date.parse('2026-03-10T13:00:00Z');
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/** Enough for eight attempts of everything. */
const MAX_ROUNDS = 20;

/**
 * These shares add up to 100. Events passed to happen come on top: with LATER_EVENTS the sum is
 * 136, so an edit falls from 56 in 100 to about 41. Changing an entry here changes what existing
 * seeds tell.
 */
const EVENTS = [
  { event: 'edit', share: 56 },
  { event: 'sync', share: 26 },
  { event: 'choice', share: 6 },
  { event: 'crash', share: 4 },
  { event: 'server-crash', share: 1 },
  { event: 'late-requests', share: 2 },
  { event: 'connection', share: 3 },
  { event: 'clock', share: 1 },
  { event: 'other-clinic', share: 1 },
] as const;

/** For stories about stock. Somebody sells right after a restore, before the device has heard of the server. */
export const BACKUP_EVENTS = [
  { event: 'backup', share: 6 },
  { event: 'restore', share: 6 },
] as const;

/** Thought of later. Stories told without them stay as they were: each of those once showed a fault. */
export const LATER_EVENTS = [
  { event: 'edit-in-other-window', share: 10 },
  { event: 'choice-while-syncing', share: 3 },
  { event: 'clinic-switch-while-syncing', share: 1 },
  { event: 'sleep-while-syncing', share: 3 },
  { event: 'interrupted-first-sync', share: 2 },
  { event: 'wrong-year', share: 1 },
  { event: 'holidays', share: 1 },
  { event: 'edit-of-further-kind', share: 15 },
] as const;

type StoryEvent = (typeof EVENTS | typeof LATER_EVENTS | typeof BACKUP_EVENTS)[number];

/** Some hours of two clinics whose devices, network and server fail all the time. The seed decides everything. */
export class Story {
  readonly history = new History();
  readonly members: Member[];
  /** They save nothing: at the latest when all is over they receive what the server has. */
  readonly newcomers: Member[];
  readonly network: PoorNetwork;
  readonly #people: People;
  readonly #random: SeededRandom;
  readonly #server: FragileServer;
  /**
   * Server, network and devices hold this very object, so time is changed through its field and
   * the object is never replaced.
   */
  readonly #clock = { now: BEGINNING };
  /**
   * Guards sync against a second cycle on one device, and tells #meanwhile how many are under way.
   */
  readonly #syncing = new Set<Device>();
  /** Whoever has records, and may find something in them to send. */
  readonly #working: Set<Member>;

  /**
   * The latest backup of each device, valid for the clinic it belongs to at present.
   */
  readonly #backups = new Map<Device, Backup>();

  /** Without any `work` of its own, people do all that there is to do. */
  static async begin(seed: number, work?: SharedWork): Promise<Story> {
    // What a test itself makes of a record would else be refused once these days are long ago.
    vi.setSystemTime(BEGINNING);
    const { folder, devices } = await registerClinics();
    return new Story(new SeededRandom(seed), devices, folder, work);
  }

  private constructor(
    random: SeededRandom,
    devices: readonly RegisteredDevice[],
    folder: ConstructorParameters<typeof FragileServer>[0],
    work?: SharedWork,
  ) {
    const clock = this.#clock;
    this.#random = random;
    this.#people = new People(random, this.history, work);
    this.#server = new FragileServer(folder, clock, random);
    // The network is built from this function, which itself leads back to the network through
    // sync. The closure settles that circle, as it runs only once requests are carried.
    const meanwhile = (device: Device) => this.#meanwhile(device);
    this.network = new PoorNetwork({ server: this.#server, clock, random, meanwhile });
    const fetch = (device: Device, request: Request) => this.network.carry(device, request);
    const clinics = new Map(devices.map(({ tenantId, clinic }) => [tenantId, clinic]));
    const members = devices.map(({ name, ...registered }): Member => {
      const device = new Device(name, { ...registered, clock, fetch, seed: random.between(1, 1e9) });
      return {
        device,
        // Looked up at each reading, because signing in elsewhere changes the device's tenant
        // during the story.
        get clinic() {
          return clinics.get(device.tenantId ?? '') ?? '';
        },
      };
    });
    this.members = members.filter(({ device }) => !device.name.endsWith('new'));
    this.newcomers = members.filter(({ device }) => device.name.endsWith('new'));
    this.#working = new Set(this.members);
  }

  /**
   * This is the server's own list. What sync and settle push here lands beside the problems that
   * the server found.
   */
  get problems(): string[] {
    return this.#server.problems;
  }

  async happen(count: number, laterEvents: readonly StoryEvent[] = []): Promise<void> {
    const random = this.#random;
    // The first devices register Ana and sync while troublePercent is still 0, so a story begins
    // with a record that has reached the server.
    for (const member of this.members.filter(({ device }) => device.name.endsWith('1'))) {
      await this.#people.registerAna(member);
      await this.sync(member.device);
    }
    this.network.troublePercent = random.pick([0, 10, 30]);
    for (const { device } of this.members) if (random.chance(0.5)) this.#setClock(device);
    const events = [...EVENTS, ...laterEvents];
    for (let happened = 0; happened < count; happened += 1) {
      // The limit is drawn first and the step within it second. That mixes bursts of a few
      // milliseconds with pauses of up to two minutes.
      this.#clock.now += random.between(1, random.pick([50, 5_000, 2 * MINUTE]));
      const member = random.pick(this.members);
      await this.#happenTo(member, random.pickByShare(events).event);
    }
  }

  /** Everything works again, and everybody syncs until nothing moves any more. */
  async settle(): Promise<void> {
    this.network.recover();
    // Late copies arrive before the rounds, so that whatever they cause can still spread to all
    // devices.
    await this.network.deliverStrays();
    // One quiet round is not enough: a device early in the round may have synced before a later
    // one finished. Any push or open change sets the count back to 0, so after a round with a push
    // at least two more follow.
    for (let round = 1, quietRounds = 0; quietRounds < 2; round += 1) {
      const earlierPushes = this.network.pushes;
      const openChanges = await this.#finishRound();
      const isQuiet = openChanges === 0 && this.network.pushes === earlierPushes;
      quietRounds = isQuiet ? quietRounds + 1 : 0;
      if (round === MAX_ROUNDS) {
        this.problems.push('The devices never come to rest.');
        return;
      }
    }
  }

  async sync(device: Device): Promise<void> {
    // Its cycle waits for the network, and another one would wait for that cycle.
    if (this.#syncing.has(device)) return;
    this.#syncing.add(device);
    // Kept from before the cycle, since the network may recover while it runs. A failure is
    // excused if the network was poor at either end, or if its message speaks of a time limit.
    const { isPoor } = this.network;
    try {
      await device.run(({ container }) => container.syncEngine.runRemoteSyncCycle(() => {}, 'manual-test'));
    } catch (failure) {
      const isExcused = isPoor || this.network.isPoor || String(failure).includes('tempo limite');
      if (!isExcused) this.problems.push(`${device.name} can't sync: ${failure}`);
    }
    // Failures are caught above, so the device is released after those too. Otherwise it would
    // never sync again in this story.
    this.#syncing.delete(device);
  }

  async #happenTo(member: Member, event: StoryEvent['event']): Promise<void> {
    const random = this.#random;
    const { device } = member;
    switch (event) {
      case 'edit':
        return this.#people.edit(member);
      case 'sync':
        return this.#syncAndWork(member);
      case 'choice':
        return this.#people.choose(member);
      case 'crash':
        return device.crash(random.between(0, 40));
      case 'server-crash':
        return this.#server.crash();
      case 'late-requests':
        return this.network.deliverStrays();
      case 'connection':
        return this.network.toggle(device);
      case 'clock':
        return this.#setClock(device);
      case 'other-clinic':
        return this.#switchClinic(member);
      case 'edit-in-other-window':
        return this.#whileSyncing(device, () => this.#people.edit(member, 1));
      case 'backup':
        return this.#backUp(device);
      case 'restore':
        return this.#restore(device);
      case 'edit-of-further-kind':
        return this.#people.editFurtherKind(member);
      case 'choice-while-syncing':
        return this.#whileSyncing(device, () => this.#people.choose(member));
      case 'clinic-switch-while-syncing':
        return this.#whileSyncing(device, () => this.#switchClinic(member));
      case 'sleep-while-syncing':
        return this.#whileSyncing(device, async () => device.sleep());
      case 'interrupted-first-sync':
        return this.#interruptFirstSync(random.pick(this.newcomers));
      case 'wrong-year':
        // About 13 months off in either direction. It lasts until a later event sets this device's
        // clock anew.
        device.clockError = random.pick([-1, 1]) * 400 * DAY;
        return;
      case 'holidays':
        this.#clock.now += 21 * DAY;
    }
  }

  async #backUp(device: Device): Promise<void> {
    const backup = await device.run((program) => program.backUp());
    // A run that gives nothing leaves the earlier backup in place.
    if (backup) this.#backups.set(device, backup);
  }

  async #restore(device: Device): Promise<void> {
    const backup = this.#backups.get(device);
    // During a running cycle, sync would return at once and the backup would go in halfway
    // through.
    if (!backup || this.#syncing.has(device)) return;
    await this.network.whileItWorks(async () => {
      // On a network that works even for devices marked offline, three cycles give unsent changes
      // a chance to reach the server before the backup goes in.
      for (let turn = 0; turn < 3; turn += 1) await this.sync(device);
      await device.run((program) => program.restore(backup));
    });
  }

  #switchClinic(member: Member): Promise<void> {
    // A backup from the clinic being left must not be restored into the other one.
    this.#backups.delete(member.device);
    return this.#people.signIn(member, member.clinic === 'serra' ? 'vale' : 'serra');
  }

  async #interruptFirstSync(newcomer: Member): Promise<void> {
    const { device } = newcomer;
    // From now on it may hold records of its own to send, so settle has to include it in its
    // rounds.
    this.#working.add(newcomer);
    await device.run(async () => {});
    device.crash(this.#random.between(10, 100));
    await this.sync(device);
  }

  async #syncAndWork(member: Member): Promise<void> {
    if (this.#random.chance(0.5)) await this.#whileSyncing(member.device, () => this.#people.edit(member));
    else await this.sync(member.device);
  }

  /** The database works on both at once. */
  async #whileSyncing(device: Device, work: () => Promise<void>): Promise<void> {
    // Started without waiting, then given 0 to 300 turns of the event loop to get somewhere. The
    // number comes from the seed, so the work meets the cycle at varying points. Waiting for the
    // cycle at the end keeps it from running on into the next event.
    const syncing = this.sync(device);
    for (let turn = this.#random.between(0, 300); turn > 0; turn -= 1) await nextTurn();
    await work();
    await syncing;
  }

  /** While a request is on its way, its sender works on, and others work and sync. */
  async #meanwhile(device: Device): Promise<void> {
    const random = this.#random;
    // Newcomers aren't among the members, so for them there is no sender and nothing is edited.
    const [sender] = this.members.filter((member) => member.device === device);
    if (sender && random.chance(0.1)) await this.#people.edit(sender);
    // The sync below sends requests that lead back here. The limit ends that nesting: with three
    // devices syncing, no further one is started.
    if (this.#syncing.size > 2 || !random.chance(0.05)) return;
    // This may be the sender itself. Its edit still happens, and sync then returns at once because
    // its cycle is running.
    const other = random.pick(this.members);
    await this.#people.edit(other);
    await this.sync(other.device);
  }

  /** Gives the number of changes that still wait. */
  async #finishRound(): Promise<number> {
    let openChanges = 0;
    for (const member of this.#working) {
      this.#clock.now += 20 * MINUTE;
      // A crash while the device changed its clinic has left it without a key.
      if (!member.device.isAdmitted) await this.#people.signIn(member, member.clinic);
      await this.sync(member.device);
      // Dismissing is left out, so each conflict is answered with one of its two versions.
      await this.#people.choose(member, ['keepLocal', 'acceptRemote']);
      // What is queued again here is counted below as open, which forces another round to send it.
      await this.#people.clearQuarantine(member);
      const changes = await member.device.run(({ container }) => container.outbox.listAll());
      // Of two entries with one synced, 1 is added. A run that gives no list counts as 1 as well,
      // so an unread outbox can't make the round look quiet.
      openChanges += changes?.filter(({ status }) => status !== 'synced').length ?? 1;
    }
    return openChanges;
  }

  #setClock(device: Device): void {
    device.clockError = this.#random.between(-10 * MINUTE, 10 * MINUTE);
  }
}

/**
 * A resolved promise would let only other promises continue. setImmediate lets the event loop go
 * round, so that waiting input and output can make progress too.
 */
function nextTurn(): Promise<void> {
  return new Promise((resolve) => {
    setImmediate(resolve);
  });
}
