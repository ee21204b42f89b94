import { clinicContainer } from '@tests/support/clinic-container.ts';
import { aClient, anAnimal, aUserWho } from '@tests/support/records.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { createPrescriptionForm, type PrescriptionForm } from '../model/prescription-form.ts';

const { issuePrescription } = clinicContainer.encounterWorkspace;
const veterinarian = { ...aUserWho('atendimentos.prescription.issue'), crmv: 'CRMV-SP 1234' };
const [medicine] = createPrescriptionForm().items;
const flunixin = {
  drugName: 'Flunixina',
  concentration: '50 mg/mL',
  pharmaceuticalForm: 'solução injetável',
  totalQuantity: '1 frasco',
  dose: '1,1 mg/kg',
  amountPerAdministration: '10 mL',
  route: 'intravenosa',
  frequency: 'a cada 24 horas',
  duration: '45 dias',
};

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  // Half past ten in the evening in São Paulo, on New Year's Eve.
  clinic = await openTestClinic('2027-01-01T01:30:00.000Z');
  signIn(veterinarian);
});

function signIn(user: typeof veterinarian | null) {
  vi.spyOn(clinic.authService, 'getCurrentUserSnapshot').mockReturnValue(user);
}

function issue(typed: Partial<PrescriptionForm> = {}, onAccepted = () => {}) {
  const items = medicine ? [{ ...medicine, ...flunixin }] : [];
  return issuePrescription.execute({
    form: { ...createPrescriptionForm(), items, ...typed },
    encounterId: 'visit',
    animal: anAnimal({
      id: 'lua',
      sex: 'macho',
      breed: 'Crioulo',
      coat: 'Baia',
      weightKg: 450,
      birthDate: '2025-10-20',
    }),
    client: aClient({
      id: 'haras',
      name: 'Haras Sol',
      street: 'Estrada do Sol',
      streetNumber: '12',
      city: 'Itu',
    }),
    onAccepted,
  });
}

it('numbers, stores and queues a prescription with what the records said at that time', async () => {
  const issued = await issue({ kind: 'controlado' });
  expect(issued).toMatchObject({
    success: true,
    prescription: {
      prescriptionNumber: 'REC-2027-00001',
      animalSex: 'Macho',
      animalAge: '1 ano e 2 meses',
      clientAddress: 'Estrada do Sol, 12 — Itu',
      expiresAt: '2027-01-31T01:30:00.000Z',
    },
    warnings: [{ field: 'clientDocument' }, { field: 'items[0].duration' }],
  });
  const [stored] = await clinic.prescriptions.listByEncounter('visit');
  expect(stored).toEqual(issued.success && issued.prescription);
  expect(stored?.items[0]).not.toHaveProperty('posology');
  expect(await clinic.outbox.listByAggregateId(stored?.id ?? '')).toMatchObject([
    { type: 'sync.prescriptions.upsert', aggregateType: 'prescriptions' },
  ]);
});

it('gives each prescription a number of its own, also those of one moment and after a deletion', async () => {
  const [first, second] = await Promise.all([issue(), issue()]);
  if (second.success) await clinic.prescriptions.softDelete(second.prescription.id, '2027-01-02');
  const numbers = [first, second, await issue()].map(
    (each) => each.success && each.prescription.prescriptionNumber,
  );
  expect(numbers).toEqual(['REC-2027-00001', 'REC-2027-00002', 'REC-2027-00003']);
});

it('leaves nothing behind when it fails on the way', async () => {
  const failure = vi.spyOn(clinic.audit, 'append').mockRejectedValueOnce(new Error('disk'));
  await expect(issue()).rejects.toThrow('disk');
  failure.mockRestore();
  expect(await clinic.prescriptions.listRecent()).toEqual([]);
  expect(await issue()).toMatchObject({ prescription: { prescriptionNumber: 'REC-2027-00001' } });
});

it('refuses an incomplete one with all that it lacks, before anything is printed', async () => {
  const print = vi.fn();
  const refused = await issue({ items: [] }, print);
  expect(refused).toMatchObject({ success: false, errors: { items: expect.any(String) } });
  expect(print).not.toHaveBeenCalled();
});

it.each([
  ['an injection', {}, 'outra'],
  ['an injection that is swallowed, as somebody chose', { isRouteChosen: true }, 'oral'],
  ['a solution', { pharmaceuticalForm: 'solução' }, 'oral'],
])('prints “Via oral” for %s only as it should', async (_what, written, route) => {
  const items = medicine ? [{ ...medicine, ...flunixin, route: 'oral', ...written }] : [];
  expect(await issue({ items })).toMatchObject({ success: true, prescription: { items: [{ route }] } });
});

it.each([
  ['nobody', null, 'Você não tem permissão'],
  ['a user without the right', { ...aUserWho(), crmv: 'CRMV-SP 1' }, 'Você não tem permissão'],
  ['a user without registration', { ...veterinarian, crmv: ' ' }, 'A prescrição é ato privativo'],
])('lets only veterinarians with the right prescribe: %s', async (_who, user, message) => {
  signIn(user);
  expect(await issue()).toMatchObject({ success: false, message: expect.stringContaining(message) });
});
