/*
 * Registers two clinics at a central server over a folder in memory and hands out that folder with
 * the tenant and key of each device. The devices go one after another, as the first of a clinic
 * has to register it before the others can sign in. Callers share one folder and one list.
 */
import { MemoryFolder } from '../../server/central/journal/memory-folder.ts';
import { createCentralServer } from '../../server/central/server.ts';
import { TestDevice } from '../../server/central/test-device.ts';

const CLINICS = {
  serra: ['serra-1', 'serra-2', 'serra-3', 'serra-new'],
  vale: ['vale-1', 'vale-2', 'vale-new'],
};

export interface RegisteredDevice {
  name: string;
  clinic: string;
  tenantId: string;
  deviceKey: string;
}

interface RegisteredClinics {
  folder: MemoryFolder;
  devices: RegisteredDevice[];
}

let registering: Promise<RegisteredClinics> | null = null;

/** Two clinics with their devices, as the server knows them before the first record. Registered once: it is slow. */
export function registerClinics(): Promise<RegisteredClinics> {
  // Keeps the promise and not its result, so calls that overlap wait for the same registration.
  registering ??= register();
  return registering;
}

async function register(): Promise<RegisteredClinics> {
  const folder = new MemoryFolder();
  let ids = 0;
  // Counts on over both clinics, so no id is given twice.
  const newId = () => `server-${++ids}`;
  const server = createCentralServer({ dataFolder: folder, newId, now: () => new Date('2026-03-01') });
  const devices: RegisteredDevice[] = [];
  for (const [clinic, names] of Object.entries(CLINICS)) {
    for (const [index, name] of names.entries()) {
      const device = new TestDevice(server, name);
      if (index === 0) await device.registerClinic(clinic);
      else await device.signIn(`ana@${clinic}`);
      const { tenantId, deviceKey } = device;
      devices.push({ name, clinic, tenantId, deviceKey });
      // Once per clinic, by the device that registered it.
      if (index === 0) await addStaff(device, clinic);
    }
  }
  return { folder, devices };
}

async function addStaff(device: TestDevice, clinic: string): Promise<void> {
  for (const name of ['Bruno', 'Clara']) {
    const login = `${name}@${clinic}`;
    await device.call('/auth/users', { id: login, fullName: name, login, role: 'user', status: 'active' });
  }
}
