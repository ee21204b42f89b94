/*
 * Times a long list of visits in the browser: its first rows, its complete load, a save during
 * that load, its reopening, and a change of many visits at once. Each run does the raw work just
 * before the matching work of the application, and collects both under the name that the report
 * shows. The runs follow each other on one database, and the median is taken for each name. The
 * parts of timeList depend on their order, since each starts from the state that the one before
 * leaves.
 */
import { forgetLists, sharedListOf } from '@/app/shared-list.ts';
import { foundationContainer } from '@/container/foundation-container.ts';
import { encountersRepository, initializeLocalDatabase } from '@/container/index.ts';
import { ENCOUNTERS } from '@/encounters/domain/widgets/live-encounters.ts';
import { writingTo } from '@/store/transactions.ts';
import { medianTimings, type Timings, timeOf } from './compare.ts';
import { RawDatabase } from './raw-database.ts';

const RUNS = [1, 2, 3, 4, 5];
const FIRST_ROWS = 50;
const MANY_VISITS = 200;

const records = foundationContainer.foundation.createRecordWriters();

/** What people wait for where ten years of visits are listed. */
export async function timeVisits(): Promise<Record<string, Timings>> {
  await initializeLocalDatabase();
  const raw = await RawDatabase.open();
  const runs: Record<string, Timings>[] = [];
  for (const _run of RUNS) runs.push({ ...(await timeList(raw)), ...(await timeManyChanges(raw)) });
  const names = Object.keys(runs[0] ?? {});
  return Object.fromEntries(
    names.map((name) => [name, medianTimings(runs.flatMap((run) => run[name] ?? []))]),
  );
}

async function timeList(raw: RawDatabase): Promise<Record<string, Timings>> {
  const rawFirst = await timeOf(() => raw.readLast('encounters', 'encounterDate', FIRST_ROWS));
  const endRawWatch = watchForFreezes();
  const rawAll = await timeOf(() => raw.readAll('encounters'));
  const rawFreeze = endRawWatch();
  const { ids, rawWrite } = await prepareChange(raw, 1);

  // Drops the lists kept from the run before, so that this one loads from the start.
  forgetLists();
  const endWatch = watchForFreezes();
  const start = performance.now();
  const list = sharedListOf(ENCOUNTERS);
  // The subscription keeps the list in use while it loads; what it tells is not needed here, as
  // the loops below look for themselves.
  const close = list.subscribe(() => {});
  while (!list.read().records) await nextTurn();
  const first = performance.now() - start;
  // Starts as soon as the first rows are there, so the save meets the rest of the loading. The
  // time for all visits therefore includes it.
  const save = await timeOf(() => change(ids));
  while (!list.read().isComplete) await nextTurn();
  const all = performance.now() - start;
  const freeze = endWatch();
  close();
  // Changed while this subscription is closed, so that reopening has something to catch up on.
  await change(ids);
  // The list tells once it shows the change.
  const again = await timeOf(() => new Promise<void>((resolve) => list.subscribe(resolve)));

  return {
    'The first visits in their list': { ours: first, raw: rawFirst },
    'All visits in their list': { ours: all, raw: rawAll },
    'The longest freeze meanwhile': { ours: freeze, raw: rawFreeze },
    'Saving a visit meanwhile': { ours: save, raw: rawWrite },
    'Opening the list again after a change': { ours: again, raw: rawFirst },
  };
}

async function timeManyChanges(raw: RawDatabase): Promise<Record<string, Timings>> {
  const { ids, rawWrite } = await prepareChange(raw, MANY_VISITS);
  return { 'Changing 200 visits at once': { ours: await timeOf(() => change(ids)), raw: rawWrite } };
}

/** Every change puts a copy of the visit into the outbox too: the raw database writes as much. */
async function prepareChange(raw: RawDatabase, limit: number) {
  const visits = await encountersRepository.page({ index: 'updatedAt', limit });
  // The prefix keeps these rows apart from the outbox entries that the application writes for the
  // same visits.
  const outbox = visits.map((record) => ({ id: `raw-${record.id}`, payload: { record } }));
  // The visits go back as they were read: the write costs its time but alters no visit.
  const rawWrite = await timeOf(() => raw.write({ encounters: visits, outbox }));
  return { ids: visits.map(({ id }) => id), rawWrite };
}

function change(ids: readonly string[]): Promise<unknown> {
  // A new value at each call, so that the visits really differ from what is stored.
  const tags = [String(performance.now())];
  // A function, not a list of promises: the changes must start inside run, not before it.
  const changes = () => ids.map((id) => records.encounters.carryOver(id, (visit) => ({ ...visit, tags })));
  return writingTo('encounters').run(() => Promise.all(changes()));
}

/** Ends with the longest time for which the page did nothing else. */
function watchForFreezes(): () => number {
  let longest = 0;
  let last = performance.now();
  let isOver = false;
  const look = () => {
    const now = performance.now();
    // Looks at 0, 4 and 94 milliseconds give 90. The usual short wait between two turns counts as
    // well, so the result is not zero even on an idle page.
    longest = Math.max(longest, now - last);
    last = now;
    if (!isOver) void nextTurn().then(look);
  };
  look();
  return () => {
    isOver = true;
    // A last look, because a freeze that lasts up to the end has not been seen by any turn yet.
    look();
    return longest;
  };
}

function nextTurn(): Promise<void> {
  // A timer lets the page do other work in between; a promise that is already resolved would go on
  // before any of it.
  return new Promise((resolve) => setTimeout(resolve));
}
