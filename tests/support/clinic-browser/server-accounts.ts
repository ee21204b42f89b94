/*
 * Registers the owner with her clinic, signs her in, and posts an account for each member of the
 * generated staff. The order is fixed: the login returns the device key that the later calls send
 * in their headers.
 */
import { normalizeUser } from '@/identity/model/user.ts';
import { toRemoteUserPayload } from '@/identity/model/user-roster.ts';
import { generateClinic } from '../clinic/generate-clinic.ts';
import { SAMPLE_PASSWORD } from '../clinic/staff.ts';
import { TEN_YEAR_CLINIC } from '../clinic/ten-year-clinic.ts';
import { APPLICATION } from './address.ts';

const OWNER_LOGIN = 'helena';
const DEVICE_ID = 'clinic-office';

/**
 * Opens accounts on the central server for the sample clinic's staff: without them every screen complains
 * that the device can't sync. A server that has them already keeps them.
 */
export async function openServerAccounts(): Promise<void> {
  const call = async (path: string, body: object, headers: Record<string, string> = {}) => {
    const reply = await fetch(`${APPLICATION}/__sync_api__${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: JSON.stringify(body),
    });
    // `fetch` doesn't reject on an error status, so a refusal with a JSON body is returned like
    // any other reply and doesn't end the run here.
    return reply.json();
  };
  const credentials = { login: OWNER_LOGIN, password: SAMPLE_PASSWORD, deviceId: DEVICE_ID };
  await call('/auth/register-master', {
    ...credentials,
    tenantSlug: 'serra-azul',
    tenantName: 'Clínica Equina Serra Azul',
    fullName: 'Helena Prado Leite',
  });
  const { deviceAuth } = await call('/auth/login', credentials);
  const device = { 'X-Device-Id': DEVICE_ID, 'X-Device-Key': deviceAuth.deviceKey };
  // Only the first batch of rows is taken, for its users, so a single client is enough.
  const [firstRows] = generateClinic({ ...TEN_YEAR_CLINIC, clients: 1 });
  for (const user of firstRows?.users ?? []) {
    const account = toRemoteUserPayload(normalizeUser(user));
    await call('/auth/users', { ...account, password: SAMPLE_PASSWORD }, device);
  }
}
