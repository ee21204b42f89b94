/*
 * Fills the sample clinic's browser profile and, only when that is done, opens the staff's server
 * accounts.
 */
import { prepareClinicProfile } from '@tests/support/clinic-browser/clinic-profile.ts';
import { openServerAccounts } from '@tests/support/clinic-browser/server-accounts.ts';
import { ORIGIN } from './looks.ts';

export default async function prepare(): Promise<void> {
  await prepareClinicProfile(ORIGIN);
  await openServerAccounts(ORIGIN);
}
