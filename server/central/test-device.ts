/*
 * Plays a client installation against a server, in the same process or over the network.
 * Registering or signing in stores the tenant id and device key from the reply, and later requests
 * send them along. The push and pull helpers build on call, which builds on request, so a test can
 * choose between a ready result and the raw response.
 */
import type { PlainObject } from '@/lib/values.ts';
import type { CentralServer } from './server.ts';

export const TEST_PASSWORD = 'senha-da-ana';

/** In this process or behind an address. */
type ReachableServer = Pick<CentralServer, 'fetch'>;

/**
 * Both parts are optional because a refused login or registration brings neither.
 */
interface SessionReply {
  session?: { tenantId: string };
  deviceAuth?: { deviceKey: string };
}

interface ChangeOptions {
  operation?: 'upsert' | 'delete';
  baseRevision?: string | null;
  idempotencyKey?: string;
  tenantId?: string;
}

/** One installation of the client, as the server sees it. */
export class TestDevice {
  readonly id: string;
  /**
   * Empty until a registration or login succeeds, as is the key; event and pullAll copy the value
   * that it has at that moment.
   */
  tenantId = '';
  deviceKey = '';
  readonly #server: ReachableServer;

  constructor(server: ReachableServer, id: string) {
    this.#server = server;
    this.id = id;
  }

  /** The same device, with its key, in front of a server that was started again. */
  facing(server: ReachableServer): TestDevice {
    // Copies the identity into a new object, so a later login of one does not change the other.
    return Object.assign(new TestDevice(server, this.id), {
      tenantId: this.tenantId,
      deviceKey: this.deviceKey,
    });
  }

  async request(path: string, body?: PlainObject | FormData): Promise<Response> {
    const headers = new Headers({ 'X-Device-Key': this.deviceKey, 'X-Device-Id': this.id });
    // A form goes out as it is, so that Request can set the multipart type with its boundary.
    // Other bodies become JSON.
    const content = body instanceof FormData ? body : JSON.stringify(body);
    // The body decides the method: with one it is a POST, without one a GET.
    return this.#server.fetch(
      new Request(`http://server${path}`, body ? { method: 'POST', headers, body: content } : { headers }),
    );
  }

  async call(path: string, body?: PlainObject | FormData) {
    // Does not look at the status, so a refusal comes back as its JSON. Tests of the status use
    // request.
    return (await this.request(path, body)).json();
  }

  /**
   * The slug haras gives the login ana@haras unless another is passed.
   */
  async registerClinic(slug: string, login = `ana@${slug}`) {
    const account = { tenantSlug: slug, tenantName: slug, fullName: 'Ana', login, password: TEST_PASSWORD };
    return this.#bind(await this.call('/auth/register-master', { ...account, deviceId: this.id }));
  }

  async signIn(login: string, password = TEST_PASSWORD, totpCode?: string) {
    // An undefined totpCode disappears in the JSON, so the server sees a login without a code.
    return this.#bind(await this.call('/auth/login', { login, password, totpCode, deviceId: this.id }));
  }

  /** Pushes one change and returns its entry in the reply. */
  async push(type: string, record: PlainObject & { id: string }, options: ChangeOptions = {}) {
    const event = this.event(type, record, options);
    const { accepted, rejected } = await this.call('/sync/push', { events: [event] });
    // One event was sent, so its entry is the first of one list or the other.
    return accepted[0] ?? rejected[0];
  }

  event(type: string, record: PlainObject & { id: string }, options: ChangeOptions = {}) {
    // The options are spread last and replace the defaults, which is how tests reuse a key or name
    // another clinic. Each event otherwise gets a fresh key, so pushing the same record twice
    // makes two events.
    return {
      idempotencyKey: crypto.randomUUID(),
      tenantId: this.tenantId,
      aggregate: { type, id: record.id },
      operation: 'upsert',
      payload: { record, deletedAt: null },
      sync: { trigger: 'test', attempt: 1 },
      ...options,
    };
  }

  /** The whole feed, page by page. */
  async pullAll(
    cursor: string | null = null,
  ): Promise<{ aggregateType: string; operation: string; record: PlainObject }[]> {
    // Calls itself with the new cursor while hasMore is set, and joins the pages in feed order. 30
    // records take two calls, of 25 and 5.
    const page = await this.call('/sync/pull', { cursor, limit: 25, tenantId: this.tenantId });
    return page.hasMore ? [...page.items, ...(await this.pullAll(page.cursor))] : page.items;
  }

  #bind<T extends SessionReply>(reply: T): T {
    // A reply without a session or key leaves the old values, so a failed login does not sign the
    // device out.
    this.tenantId = reply.session?.tenantId ?? this.tenantId;
    this.deviceKey = reply.deviceAuth?.deviceKey ?? this.deviceKey;
    return reply;
  }
}
