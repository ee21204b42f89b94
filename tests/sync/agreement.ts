import type { PlainObject } from '@/lib/values.ts';
import { readStringField } from '@/lib/values.ts';
import type { Story } from './story.ts';

/** Compares all devices of each clinic with one that joins it at the end and knows only what the server has. */
export async function findDisagreements(story: Story): Promise<string[]> {
  const found: string[] = [...story.problems];
  for (const newcomer of story.newcomers) {
    await story.sync(newcomer.device);
    await story.sync(newcomer.device);
    const agreed = await newcomer.device.run(({ container, readRecords }) => readRecords(container));
    if (!agreed) throw new Error('The newcomer was killed.');
    for (const { device, clinic } of story.members) {
      if (clinic !== newcomer.clinic) continue;
      const own = await device.run(({ container, readRecords }) => readRecords(container));
      found.push(...compare(agreed, own ?? {}).map((difference) => `${device.name}: ${difference}`));
    }
    for (const record of story.history.records) {
      const [clinic, kind = '', ...id] = record.split(' ');
      if (clinic !== newcomer.clinic) continue;
      const final = agreed[`${kind} ${id.join(' ')}`];
      const field = { encounters: 'locationNote', users: 'fullName' }[kind] ?? 'notes';
      const version = final
        ? { text: readStringField(final, field), updatedAt: readStringField(final, 'updatedAt') }
        : null;
      if (!final && kind === 'agendaAppointments') continue;
      for (const { after } of story.history.findLost(record, version)) {
        found.push(`${record}: "${after.text}" of ${after.updatedAt} was lost to ${JSON.stringify(version)}`);
      }
    }
    const foreign = JSON.stringify(agreed).includes(newcomer.clinic === 'serra' ? 'vale-' : 'serra-');
    if (foreign) found.push(`${newcomer.clinic} has records of the other clinic.`);
  }
  return found;
}

function compare(agreed: Record<string, PlainObject>, own: Record<string, PlainObject>): string[] {
  const keys = new Set([...Object.keys(agreed), ...Object.keys(own)]);
  return [...keys].flatMap((key) => {
    const [expected, actual] = [agreed[key], own[key]];
    if (!expected || !actual) return [`${key} is ${actual ? 'only here' : 'missing'}`];
    const fields = new Set([...Object.keys(expected), ...Object.keys(actual)]);
    return [...fields]
      .filter((field) => JSON.stringify(expected[field]) !== JSON.stringify(actual[field]))
      .map(
        (field) =>
          `${key}, ${field}: ${JSON.stringify(actual[field])} instead of ${JSON.stringify(expected[field])}`,
      );
  });
}
