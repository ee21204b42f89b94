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
      found.push(...compare(agreed, own, device.name));
    }
    for (const record of story.history.records) {
      const [clinic, kind = '', ...id] = record.split(' ');
      const final = agreed[`${kind} ${id.join(' ')}`];
      // A deleted appointment leaves nothing.
      if (clinic !== newcomer.clinic || (!final && kind === 'agendaAppointments')) continue;
      const field = { encounters: 'locationNote', users: 'fullName' }[kind] ?? 'notes';
      const version = {
        text: readStringField(final ?? {}, field),
        updatedAt: readStringField(final ?? {}, 'updatedAt'),
      };
      for (const { after } of story.history.findLost(record, version)) {
        found.push(`${record}: "${after.text}" of ${after.updatedAt} was lost to ${JSON.stringify(version)}`);
      }
    }
    const foreign = JSON.stringify(agreed).includes(newcomer.clinic === 'serra' ? 'vale-' : 'serra-');
    if (foreign) found.push(`${newcomer.clinic} has records of the other clinic.`);
  }
  return found;
}

/** Where the device's own value differs from what the clinic agreed on. */
function* compare(agreed: unknown, own: unknown, path = ''): Generator<string> {
  if (JSON.stringify(agreed) === JSON.stringify(own)) return;
  if (!(agreed instanceof Object) || !(own instanceof Object)) {
    yield `${path} is ${JSON.stringify(own)} instead of ${JSON.stringify(agreed)}`;
    return;
  }
  const [expected, actual] = [new Map(Object.entries(agreed)), new Map(Object.entries(own))];
  for (const field of new Set([...expected.keys(), ...actual.keys()])) {
    yield* compare(expected.get(field), actual.get(field), `${path}/${field}`);
  }
}
