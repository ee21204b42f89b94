import { createHash } from 'node:crypto';
import type { Central } from '../central.ts';
import { Refusal } from '../http.ts';
import type { Table } from '../journal/table.ts';
import type { Accounts } from './accounts.ts';

/** An installation that somebody signed in on. */
export interface Device {
  tenantId: string;
  deviceId: string;
  /** Whom the key was issued to; others may work on the device since. */
  userId: string;
}

export class Devices {
  readonly #central: Central;
  readonly #accounts: Accounts;
  readonly #byKeyHash: Table<Device>;

  constructor(central: Central, accounts: Accounts) {
    this.#central = central;
    this.#accounts = accounts;
    this.#byKeyHash = central.journal.table('devices');
  }

  /** Earlier keys stay valid: a device that refuses to switch clinics goes on with the one it had. */
  issueKey(device: Device): string {
    const key = this.#central.newId();
    this.#byKeyHash.put(hashSecret(key), device);
    return key;
  }

  /** The client forgets its key on a 401, so a sync call gets one for nothing else. */
  identify(request: Request): Device {
    const device = this.#byKeyHash.get(hashSecret(request.headers.get('X-Device-Key') ?? ''));
    if (!device) throw new Refusal('Chave de dispositivo inválida.', 401);
    return device;
  }

  /**
   * Whoever was dismissed still sends what they made before, and receives nothing more: their phone forgets its key,
   * but not a copy of it.
   */
  isOfDismissed({ userId }: Device): boolean {
    return this.#accounts.get(userId)?.status === 'inactive';
  }
}

/** For random secrets; a password needs a slow hash. */
export function hashSecret(secret: string): string {
  return createHash('sha256').update(secret).digest('base64url');
}
