import type { Central } from '../central.ts';
import type { Table } from '../journal/table.ts';
import { toClinicUser } from './account-fields.ts';
import { type Account, Accounts } from './accounts.ts';
import { Devices } from './devices.ts';

export interface Clinic {
  id: string;
  slug: string;
  name: string;
}

/** What the identity routes share. */
export interface Identity {
  readonly central: Central;
  readonly accounts: Accounts;
  readonly devices: Devices;
  readonly clinics: Table<Clinic>;
}

export function createIdentity(central: Central): Identity {
  const accounts = new Accounts(central);
  return {
    central,
    accounts,
    devices: new Devices(central, accounts),
    clinics: central.journal.table('clinics'),
  };
}

/** Binds the device to the account's clinic; the reply lets the person sign in offline from now on. */
export function openSession({ devices, clinics }: Identity, account: Account, deviceId: string) {
  const { tenantId, twoStep } = account;
  return {
    success: true,
    session: {
      tenantId,
      tenantSlug: clinics.get(tenantId)?.slug ?? '',
      // A device key has no end.
      bootstrapExpiresAt: null,
      user: toClinicUser(account),
    },
    deviceAuth: { deviceKey: devices.issueKey({ tenantId, deviceId, userId: account.id }) },
    ...(twoStep && { totp: twoStep }),
  };
}
