import { asPlainObject, type PlainObject } from '@/lib/values.ts';

/** What the server answered to each change. A change that arrives again gets the same answer: it took effect once. */
export class Receipts {
  readonly #revisions = new Map<string, unknown>();

  /** Gives the changes that took effect once more. */
  async findRepeated(push: Request, answer: Response): Promise<string[]> {
    const sender = push.headers.get('X-Device-Id');
    const events = readList(await push.json(), 'events');
    return readList(await answer.json(), 'accepted').flatMap(({ idempotencyKey, remoteRevision }) => {
      const event = events.find((sent) => sent['idempotencyKey'] === idempotencyKey);
      const { record } = asPlainObject(event?.['payload']);
      // Two devices can give the same key, and one gives it again for what it changed after a refusal.
      const change = JSON.stringify([
        sender,
        idempotencyKey,
        event?.['aggregate'],
        asPlainObject(record)['updatedAt'],
      ]);
      const known = this.#revisions.get(change) ?? remoteRevision;
      this.#revisions.set(change, remoteRevision);
      return known === remoteRevision ? [] : `${change} took effect as ${known} and as ${remoteRevision}`;
    });
  }
}

function readList(body: unknown, name: string): PlainObject[] {
  const list = asPlainObject(body)[name];
  return Array.isArray(list) ? list.map(asPlainObject) : [];
}
