/*
 * Lets two devices work on the same record without knowledge of each other and checks that both
 * works survive the exchange. A crossing supplies the starting record, the works and the check of
 * the outcome; the pairs are drawn by seed and share one set of devices, told apart by an id that
 * runs through their records. The office writes the starting state, all sync, then both devices
 * work and sync in turn, open conflicts are decided and the results judged. The bystander does no
 * work, so its records show what the exchange alone delivers.
 */
import { expect, it } from 'vitest';
import { compareTexts } from '@/sync/widgets/sync-centre/readable-record.ts';
import { SeededRandom } from '../support/clinic/random.ts';
import { drawSeed } from '../support/clinic/seeds.ts';
import { findDifferences, readRecords } from './agreement.ts';
import { ANIMALS } from './crossed-records/animals.ts';
import { APPOINTMENTS } from './crossed-records/appointments.ts';
import { CLIENTS, NEW_CLIENTS } from './crossed-records/clients.ts';
import { CREDITS, USED_CREDITS } from './crossed-records/credits.ts';
import type { CrossedPair, Crossing } from './crossed-records/crossing.ts';
import { DAYS } from './crossed-records/days.ts';
import { NEW_ORDERS, SENT_ORDERS } from './crossed-records/orders.ts';
import { PRODUCTS } from './crossed-records/products.ts';
import { FICHAS, SERVICES, SUPPLIERS } from './crossed-records/registries.ts';
import { BOOKED_RETURNS, NEW_RETURNS } from './crossed-records/returns.ts';
import { SALES } from './crossed-records/sales.ts';
import { COVERED_MARES, FOALED_MARES, MARES_IN_FOAL, NEW_SEASONS } from './crossed-records/seasons.ts';
import { ADMISSIONS, BILLED_STAYS, ENDED_STAYS, STAYS } from './crossed-records/stays.ts';
import { VACCINATIONS } from './crossed-records/vaccinations.ts';
import { VISITS } from './crossed-records/visits.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/** All of them take some minutes: RECORD_TEST_PAIRS=10000. */
const PAIRS = Number(process.env['RECORD_TEST_PAIRS'] ?? 60);
/**
 * Drawn once when the module loads, so both runs of the test choose the same pairs. The test puts
 * it in its failure messages; a run is repeated by setting it together with the same
 * RECORD_TEST_PAIRS and RECORD_TEST_ONLY.
 */
const SEED = Number(process.env['RECORD_TEST_SEED'] ?? drawSeed());
/** Only pairs in whose names this stands: RECORD_TEST_ONLY='animal: sell'. */
const ONLY = process.env['RECORD_TEST_ONLY'] ?? '';

/** A line for each kind of record, and for each state of it in which people do other things. */
const CROSSINGS: Readonly<Record<string, Crossing>> = {
  product: PRODUCTS,
  sale: SALES,
  day: DAYS,
  admission: ADMISSIONS,
  stay: STAYS,
  'billed stay': BILLED_STAYS,
  'ended stay': ENDED_STAYS,
  'new order': NEW_ORDERS,
  'sent order': SENT_ORDERS,
  appointment: APPOINTMENTS,
  'new return': NEW_RETURNS,
  'booked return': BOOKED_RETURNS,
  client: CLIENTS,
  'new client': NEW_CLIENTS,
  animal: ANIMALS,
  credit: CREDITS,
  'used credit': USED_CREDITS,
  supplier: SUPPLIERS,
  service: SERVICES,
  ficha: FICHAS,
  'new season': NEW_SEASONS,
  'covered mare': COVERED_MARES,
  'mare in foal': MARES_IN_FOAL,
  'foaled mare': FOALED_MARES,
  vaccination: VACCINATIONS,
  visit: VISITS,
};

/**
 * Every work of a crossing meets every work, itself included, so n works give n² pairs: the 11
 * works of ANIMALS give 121. The same two works the other way round are another case, because the
 * stable's work is the later one.
 */
const ALL = Object.entries(CROSSINGS).flatMap(([kind, crossing]) =>
  Object.keys(crossing.works).flatMap((office) =>
    Object.keys(crossing.works).map((stable) => {
      // Closed by a bracket, no name is the beginning of another.
      return { crossing, office, stable, id: `[${kind}: ${office}, ${stable}]` };
    }),
  ),
);

/**
 * Gives each pair a random place, sorts by it and cuts the list. The filter comes first, so
 * another RECORD_TEST_ONLY deals the same random numbers to other pairs, while a larger
 * RECORD_TEST_PAIRS with the same seed keeps the earlier pairs and adds more behind them.
 */
function choosePairs() {
  const random = new SeededRandom(SEED);
  return ALL.filter(({ id }) => id.includes(ONLY))
    .map((pair) => ({ ...pair, place: random.next() }))
    .sort((a, b) => a.place - b.place)
    .slice(0, PAIRS);
}

/** Whoever is asked which of two versions holds keeps their own. Gives the records about which somebody was. */
async function decide(device: Device): Promise<string[]> {
  const asked = await device.run(async ({ container }) => {
    // Read before anything is decided, because these conflicts are still checked and returned
    // after keepLocal has dealt with them.
    const conflicts = await container.syncConflictStore.list();
    for (const conflict of conflicts) await container.conflictResolutionService.keepLocal(conflict);
    return conflicts;
  });
  // A text without a name on the screen is not shown: nobody would ever choose.
  expect(asked?.filter((conflict) => compareTexts(conflict).length === 0)).toEqual([]);
  return (asked ?? []).map(({ aggregateId }) => aggregateId);
}

/** Of what two people did without knowing of each other, only the texts about which somebody is asked may wait. */
async function findWaiting(device: Device, bystander: Device): Promise<string[]> {
  const asked = await device.run(({ container }) => container.syncConflictStore.list());
  // Written in the same way as the differences of whole devices below: remote against local, under
  // the device's name, the kind and the id. The two lists are matched as plain texts, so a prefix
  // that differs would make a text somebody is asked about look like a forgotten one.
  const texts = (asked ?? []).flatMap(({ aggregateType, aggregateId, localRecord, remoteRecord }) => {
    const kind = aggregateType === 'reproducao' ? 'reproducaoFichas' : aggregateType;
    return [...findDifferences(remoteRecord, localRecord, `${device.name}/${kind} ${aggregateId}`)];
  });
  const all = findDifferences(await readRecords(bystander), await readRecords(device), device.name);
  return [...all].filter((difference) => !texts.includes(difference));
}

/**
 * Reads the records once for all pairs and lets each crossing judge its own. Only pairs with
 * findings get an entry, so an empty object means that everything holds.
 */
async function findWrong(
  device: Device,
  pairs: readonly (Omit<CrossedPair, 'records'> & { crossing: Crossing })[],
): Promise<Record<string, string[]>> {
  const all = Object.entries(await readRecords(device));
  const wrong: Record<string, string[]> = {};
  await device.run(async (program) => {
    for (const { crossing, ...pair } of pairs) {
      // The key is searched along with the record, so a record counts whether the pair's id stands
      // in its own id or in a field such as clientId.
      const records = Object.fromEntries(all.filter((record) => JSON.stringify(record).includes(pair.id)));
      const found = await crossing.findWrong(program, { ...pair, records });
      if (found.length > 0) wrong[pair.id] = found;
    }
  });
  return wrong;
}

// The stable's work has the later time in both runs and only the order of sending changes, so the
// outcome may not depend on who arrives first.
it.each(['office', 'stable'])(
  'whatever two people do to one record, nothing of it is lost or doubled, the %s sending first',
  async (first) => {
    const pairs = choosePairs();
    const { a: office, b: stable, c: bystander, syncAll } = await meetThreeDevices();
    await office.run(async (program) => {
      for (const { id, crossing } of pairs) await crossing.begin(program, id);
    });
    // All must know the starting records before the devices part, or the stable would have nothing
    // to change.
    await syncAll(office, stable, bystander);
    // Whatever the stable does is later.
    stable.clockError = 60_000;
    for (const [name, device] of Object.entries({ office, stable })) {
      await device.run(async (program) => {
        for (const { id, crossing, ...pair } of pairs) {
          const work = crossing.works[name === 'office' ? pair.office : pair.stable];
          await work?.(program, id);
        }
      });
    }
    // With the office first, the turns are office, stable, office, stable, bystander: the office
    // learns of the stable's work only in its second turn.
    const order = first === 'office' ? [office, stable] : [stable, office];
    // What follows from both is written once both are known.
    await syncAll(...order, ...order, bystander);
    // Checked before decide, while the conflicts that account for a difference are still listed.
    for (const device of order)
      expect(await findWaiting(device, bystander), `${device.name}, seed ${SEED}`).toEqual([]);
    const asked = [...(await decide(office)), ...(await decide(stable))];
    if (asked.length > 0) await syncAll(...order);

    // The id asked about may be that of a related record, such as "visit [...]", so it is searched
    // for the pair's id and not compared with it.
    const crossed = pairs.map((pair) => ({ ...pair, isAsked: asked.some((id) => id.includes(pair.id)) }));
    for (const device of [office, stable])
      expect(await findWrong(device, crossed), `${device.name}, seed ${SEED}`).toEqual({});
    // Whoever did nothing learns of it all, and has nothing to add.
    await syncAll(bystander, ...order);
    // The office has just passed findWrong, so agreement with it carries that result over to the
    // bystander, which is not judged by itself.
    for (const device of [stable, bystander]) {
      const differences = findDifferences(await readRecords(office), await readRecords(device), device.name);
      expect([...differences], `seed ${SEED}`).toEqual([]);
    }
  },
  60_000 + PAIRS * 1_000,
);
