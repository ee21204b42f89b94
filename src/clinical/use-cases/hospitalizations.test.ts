import { openTestClinic } from '@tests/support/test-clinic.ts';
import { expect, it } from 'vitest';

const EARLIER = '2026-03-10T12:00:00.000Z';
const LATER = '2026-03-10T14:00:00.000Z';

it('keeps the newest version of each stay that other devices send', async () => {
  const { hospitalizations, outbox } = await openTestClinic();
  const stay = { id: 'h1', animalId: 'a1', clientId: 'c1', admittedAt: EARLIER, updatedAt: LATER };
  const pulled = [
    stay,
    { ...stay, id: 'h2', admittedAt: LATER },
    { ...stay, admissionReason: 'Cólica' },
    { ...stay, admissionReason: 'older', updatedAt: EARLIER },
    { ...stay, id: 'h3', clientId: null },
  ];
  await Promise.all(pulled.map((record) => hospitalizations.applyRemoteHospitalization(record)));

  expect(await hospitalizations.loadHospitalizations()).toMatchObject([
    { id: 'h2' },
    { id: 'h1', admissionReason: 'Cólica', vitalSigns: [] },
  ]);
  expect(await outbox.listAll()).toEqual([]);
});
