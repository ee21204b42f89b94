import { prepareClinicProfile } from './clinic-profile.ts';
import { openServerAccounts } from './server-accounts.ts';

/** Runs once the server answers, before the first test. */
export default async function prepare(): Promise<void> {
  await prepareClinicProfile();
  await openServerAccounts();
}
