import { connectWindows } from './window-channel.ts';

/** The time from a start of the application to its end, which can come between any two transactions. */
export class Life {
  isOver = false;
  /** How many more transactions the application begins before it is killed. */
  transactionsLeft = Number.POSITIVE_INFINITY;
  /** What the application does when something has taken too long. */
  readonly timeLimits = new Set<() => void>();
  readonly end: Promise<null>;
  readonly BroadcastChannel = connectWindows();
  #reportEnd: (nothing: null) => void = () => {};
  readonly #connections: IDBDatabase[] = [];

  constructor() {
    this.end = new Promise((resolve) => {
      this.#reportEnd = resolve;
    });
  }

  /** Whatever still runs reaches neither the databases nor the network any more. */
  finish(): void {
    this.isOver = true;
    for (const connection of this.#connections) connection.close();
    this.#reportEnd(null);
  }

  /** The same databases, for as long as this life lasts. */
  open(databases: IDBFactory): IDBFactory {
    return new Proxy(databases, {
      get: (target, name) => {
        if (name === 'open')
          return (...given: Parameters<IDBFactory['open']>) => this.#connect(target, given);
        const member: unknown = Reflect.get(target, name);
        return typeof member === 'function' ? member.bind(target) : member;
      },
    });
  }

  #connect(databases: IDBFactory, given: Parameters<IDBFactory['open']>): IDBOpenDBRequest {
    const request = databases.open(...given);
    request.addEventListener('success', () => this.#watch(request.result));
    return request;
  }

  #watch(connection: IDBDatabase): void {
    const begin = connection.transaction.bind(connection);
    connection.transaction = (...given) => {
      this.transactionsLeft -= 1;
      if (this.transactionsLeft < 0) this.finish();
      this.#continue();
      return begin(...given);
    };
    this.#connections.push(connection);
  }

  #continue(): void {
    if (this.isOver) throw new Error('The application was killed.');
  }
}
