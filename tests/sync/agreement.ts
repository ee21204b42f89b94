import { normalizeHospitalization } from '@/clinical/model/hospitalization-record.ts';
import { CHILD_ENCOUNTER_ID_SEPARATOR } from '@/encounters/domain/model/animal-group.ts';
import { normalizeEncounter } from '@/encounters/domain/model/encounter.ts';
import { normalizeBatchClose } from '@/finance/model/batch-close.ts';
import { sortedUniqueIds } from '@/finance/model/batch-close-identity.ts';
import type { Device } from './installation/device.ts';
import { textOfFile } from './installation/named-file.ts';
import { readVersion } from './people.ts';
import type { Story } from './story.ts';
import { readSigns } from './visit-texts.ts';

type Records = Awaited<ReturnType<typeof readRecords>>;

/** Compares all devices of each clinic with one that joins it at the end and knows only what the server has. */
export async function findDisagreements(story: Story): Promise<string[]> {
  const found = [...story.problems, ...story.history.problems];
  for (const { device: newcomer, clinic } of story.newcomers) {
    await story.sync(newcomer);
    await story.sync(newcomer);
    const agreed = await readRecords(newcomer);
    found.push(
      ...findLostEdits(story, clinic, agreed),
      ...findForeignRecords(clinic, agreed),
      ...findRepeatedNumbers(agreed),
      ...findRepeatedBatches(agreed),
      ...findLostNotes(story, clinic, agreed),
      ...findLostEntries(story, clinic, agreed),
    );
    const colleagues = story.members.filter((member) => member.clinic === clinic);
    for (const device of [newcomer, ...colleagues.map((member) => member.device)]) {
      found.push(...findDifferences(agreed, await readRecords(device), device.name));
      found.push(...(await findWrongFiles(device, story)));
    }
  }
  return found;
}

/** Deleted once more, a record of these kinds says nothing new, and isn't sent. */
const JOINED = ['charges', 'company', 'encounterItems', 'payableTitles', 'reproducaoFichas'];

/** Deleted by somebody who didn't know of an edit, a record of these kinds stays. */
const OUTLASTING_DELETION = ['clients', 'serviceRecords', 'exams', 'suppliers'];

function findLostEdits({ history }: Story, clinic: string, agreed: Records): string[] {
  return [...history.records].flatMap((record) => {
    const [place, kind = '', id] = record.split(' ');
    const final = agreed[`${kind} ${id}`];
    // A deleted appointment leaves nothing; of a visit the words themselves are compared, as merging dates it anew.
    if (place !== clinic || kind === 'encounters' || (!final && kind === 'agendaAppointments')) return [];
    const version = readVersion(kind, final ?? {});
    const isJoined = JOINED.includes(kind);
    const mayStay = isJoined || OUTLASTING_DELETION.includes(kind);
    const lost = history
      .findLost(record, version, { isJoined })
      .filter(({ before, after }) => !mayStay || before?.text !== after.text);
    return lost.map(
      ({ after }) => `${record}: ${JSON.stringify(after)} was lost to ${JSON.stringify(version)}`,
    );
  });
}

function findForeignRecords(clinic: string, agreed: Records): string[] {
  const other = clinic === 'serra' ? 'vale-' : 'serra-';
  const foreign = Object.entries(agreed).filter(([, record]) => JSON.stringify(record).includes(`"${other}`));
  return foreign.map(([name]) => `${clinic} has ${name} of the other clinic`);
}

/** Each encounter has a number of its own, however often it was sent; the parts of a shared one bear it too. */
function findRepeatedNumbers(agreed: Records): string[] {
  const visits = Object.entries(agreed).filter(([name]) => !name.includes(CHILD_ENCOUNTER_ID_SEPARATOR));
  const numbers = visits.flatMap(([, record]) => record['encounterNumber'] || []);
  return numbers
    .filter((number, place) => numbers.indexOf(number) !== place)
    .map((number) => `${number} was given twice.`);
}

/** Nobody owes the same visits twice, whoever closed them. */
function findRepeatedBatches(agreed: Records): string[] {
  const batches = Object.entries(agreed).filter(([name]) => name.startsWith('batchCloses '));
  const live = batches
    .map(([, batch]) => normalizeBatchClose(batch))
    .filter(({ status }) => status === 'completed');
  const closed = live.map(({ encounterIds }) => sortedUniqueIds(encounterIds).join(', '));
  return closed
    .filter((visits, place) => closed.indexOf(visits) !== place)
    .map((visits) => `${visits} stand in two batches.`);
}

async function findWrongFiles(device: Device, { history }: Story): Promise<string[]> {
  const files = await device.run(({ container, readFiles }) => readFiles(container));
  return (files ?? []).flatMap(({ fileName, onDevice, onServer }) => {
    const isRight = (content: string) => {
      const text = textOfFile(content);
      // A picture takes the former one's place before its animal is saved: a crash in between leaves it there.
      return text === textOfFile(fileName) || history.wasInterrupted(text);
    };
    const isLost = (onServer === null || !isRight(onServer)) && !history.replacedFiles.has(fileName);
    const isWrong = onDevice !== null && !isRight(onDevice);
    return isLost || isWrong
      ? `${device.name}: ${fileName} is ${onDevice} here, ${onServer} on the server`
      : [];
  });
}

/** Where the device's own value differs from what the clinic agreed on. */
export function* findDifferences(agreed: unknown, own: unknown, path: string): Generator<string> {
  if (JSON.stringify(agreed) === JSON.stringify(own)) return;
  if (!(agreed instanceof Object) || !(own instanceof Object)) {
    yield `${path} is ${JSON.stringify(own)} instead of ${JSON.stringify(agreed)}`;
    return;
  }
  const [expected, actual] = [new Map(Object.entries(agreed)), new Map(Object.entries(own))];
  for (const field of new Set([...expected.keys(), ...actual.keys()])) {
    yield* findDifferences(expected.get(field), actual.get(field), `${path}/${field}`);
  }
}

export async function readRecords(device: Device) {
  const records = await device.run((program) => program.readRecords(program.container));
  if (!records) throw new Error(`${device.name} was killed at the end.`);
  return records;
}

/** Every reading, dose, note and cover stands, and what was done stays done. */
function findLostEntries({ history }: Story, clinic: string, agreed: Records): string[] {
  return history.entries.flatMap(({ record, entry }) => {
    const [place, kind = '', id] = record.split(' ');
    const final = agreed[`${kind === 'covers' ? 'reproducaoFichas' : kind} ${id}`];
    if (place !== clinic) return [];
    const stay = normalizeHospitalization(final);
    const done = stay.treatmentTasks.filter(({ status }) => status === 'completed');
    const captured = new Set(stay.chargeCaptures.map(({ sourceTaskId }) => sourceTaskId));
    const isThere =
      done.some((task) => entry === `completed ${task.id}`) || JSON.stringify(final).includes(`"${entry}"`);
    return [
      ...(isThere ? [] : [`${record}: ${entry} is missing`]),
      ...(captured.size === stay.chargeCaptures.length && captured.size === done.length
        ? []
        : [`${record}: ${done.length} doses were given and ${stay.chargeCaptures.length} billed`]),
    ];
  });
}

/** Nobody's words and vital signs may give way to somebody else's. */
function findLostNotes({ history }: Story, clinic: string, agreed: Records): string[] {
  return [...history.records].flatMap((record) => {
    const [place, kind = '', id] = record.split(' ');
    const final = agreed[`${kind} ${id}`];
    if (place !== clinic || kind !== 'encounters' || !final || final['deletedAt']) return [];
    const { vitalSigns, animalIds, groupMeta, attachments } = normalizeEncounter(final);
    const lostFiles = history.findLostFiles(
      record,
      attachments.map(({ fileName }) => fileName),
    );
    // Each edit leaves vital signs under its text. One that a crash cut off may have removed a file, and nobody was told.
    const cutOff = Object.keys(vitalSigns).filter((text) => history.wasInterrupted(text));
    const lostSigns = history.textsOf(record).filter((text) => !(text in vitalSigns));
    const horses = Math.max(1, animalIds.length);
    return [
      ...history.findUnread(record, final),
      ...history.findEmptied(record, readSigns(final)).map((sign) => `${record}: the ${sign} was emptied`),
      ...lostFiles.slice(cutOff.length).map((file) => `${record}: nobody removed ${file}, and it is gone`),
      ...lostSigns.map((text) => `${record}: the vital signs ${text} are gone`),
      ...(groupMeta.totalAnimals === horses
        ? []
        : [`${record}: a group of ${groupMeta.totalAnimals}, but ${horses} horses`]),
    ];
  });
}
