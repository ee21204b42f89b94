/*
 * Runs whole merges on the stores of a test clinic, where "double" is folded into "kept". The
 * tests follow the records that change hands, the fields filled in from the archived client and
 * the single audit event. They also pin down that a failed merge leaves no trace and that each
 * refusal has its own code. Every test starts from the two clients saved in beforeEach.
 */
import { EDITOR, openPatients } from '@tests/support/patients-at-work.ts';
import { aCharge, aClient, anAnimal, anEncounter, anInstallment } from '@tests/support/records.ts';
import { TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { buildAgendaAppointment, createEmptyAppointmentForm } from '@/clinical/model/agenda.ts';
import { createClientCredit } from '@/finance/model/receivables.ts';

let clinic: Awaited<ReturnType<typeof openPatients>>;
beforeEach(async () => {
  clinic = await openPatients();
  // The kept email is blank but not empty, so it must count as missing and be filled in. The two
  // phones differ, so one of them has to find another place.
  await clinic.stores.clients.saveMany([
    aClient({ id: 'kept', name: 'Ana Souza', email: ' ', phone: '1132520000' }),
    aClient({
      id: 'double',
      name: 'Ana S.',
      document: '52998224725',
      email: 'ana@example.com',
      phone: '11965432109',
    }),
  ]);
});

/**
 * The valid input that the tests share; the refusal table overrides one field at a time.
 */
const merge = { targetClientId: 'kept', sourceClientId: 'double', userPermissions: EDITOR };
/**
 * The name is left empty, so a filled-in name in a result shows that the merge wrote that share.
 */
const share = (clientId: string, percent: number) => ({ clientId, clientName: '', percent });

it('hands all that belongs to the archived client to the one that stays', async () => {
  const { stores, clientsUseCases } = clinic;
  const of = { clientId: 'double', clientName: 'Ana S.' };
  // Four of these involve the archived client: as sole owner, as a partner of Beto, as a partner
  // of both others, and as a partner of the kept client alone. "foreign" must stay untouched.
  await stores.animals.saveMany([
    anAnimal({ ...of, id: 'owned' }),
    anAnimal({ id: 'shared', clientId: 'beto', ownerShares: [share('beto', 70), share('double', 30)] }),
    anAnimal({
      ...of,
      id: 'both',
      ownerShares: [share('double', 25.1), share('beto', 50), share('kept', 24.9)],
    }),
    anAnimal({ id: 'alone', clientId: 'beto', ownerShares: [share('double', 50), share('kept', 50)] }),
    anAnimal({ id: 'foreign', clientId: 'beto' }),
  ]);
  await stores.encounters.saveMany([
    anEncounter({ ...of, id: 'visit' }),
    anEncounter({ ...of, id: 'deleted', deletedAt: TEST_NOW }),
  ]);
  await stores.charges.upsert(aCharge({ ...of, id: 'charge', status: 'cancelled' }));
  await stores.installments.upsert(anInstallment({ ...of, id: 'installment' }));
  await stores.clientCredits.upsert(
    createClientCredit({
      ...of,
      id: 'credit',
      originChargeId: 'charge',
      originEncounterId: null,
      amount: 10,
      reason: 'overpayment',
      now: TEST_NOW,
    }),
  );
  // One appointment for the archived client and one for Beto, so that moving too many would show.
  for (const [id, clientId] of Object.entries({ moved: 'double', foreign: 'beto' })) {
    const booked = buildAgendaAppointment({ ...createEmptyAppointmentForm(), clientId }, null, id);
    await stores.agenda.changeAgendaAppointment(id, () => booked);
  }

  // Four animals move, and the deleted encounter isn't counted, though the cancelled charge is.
  // The phone is missing from the filled fields because the kept client has one; the other number
  // went into the notes.
  expect(await clientsUseCases.mergeClients.execute(merge)).toEqual({
    success: true,
    targetClientId: 'kept',
    sourceClientId: 'double',
    backfilledFields: ['document', 'email', 'notes'],
    moved: {
      animals: 4,
      encounters: 1,
      charges: 1,
      installments: 1,
      batchCloses: 0,
      clientCredits: 1,
      notasFiscais: 0,
      agendaAppointments: 1,
    },
  });

  const kept = { clientId: 'kept', clientName: 'Ana Souza' };
  expect(await stores.animals.getById('owned')).toMatchObject(kept);
  expect(await stores.animals.getById('shared')).toMatchObject({
    clientId: 'beto',
    ownerShares: [share('beto', 70), { ...kept, percent: 30 }],
  });
  // The shares of the two entries become one: 25.1 + 24.9 = 50. It takes the place of the archived
  // client's share, ahead of Beto's.
  expect(await stores.animals.getById('both')).toMatchObject({
    ...kept,
    ownerShares: [{ clientId: 'kept', percent: 50 }, share('beto', 50)],
  });
  // 50 + 50 makes a single owner with everything, and a sole owner has no list of shares.
  expect(await stores.animals.getById('alone')).not.toHaveProperty('ownerShares');
  expect(await stores.installments.getById('installment')).toMatchObject(kept);
  const appointments = await stores.agenda.loadAgendaAppointments();
  expect(Object.fromEntries(appointments.map((each) => [each.id, each]))).toMatchObject({
    moved: kept,
    foreign: { clientId: 'beto' },
  });
  // This matches only while the clock stands at TEST_NOW, since the merge takes its time from new
  // Date().
  expect(await stores.clients.getById('double')).toMatchObject({ status: 'inativo', deletedAt: TEST_NOW });
  expect(await stores.clients.getById('kept')).toMatchObject({
    document: '52998224725',
    phone: '1132520000',
    notes: 'Outro telefone: (11) 96543-2109',
  });
  // Exactly one event about a client is expected, filed under the one that stays.
  const trail = (await stores.audit.list()).filter(({ entityName }) => entityName === 'client');
  expect(trail).toMatchObject([{ eventType: 'clientes.merge', entityId: 'kept' }]);
});

it('keeps one of two addresses whole, and the other one readable', async () => {
  const { stores, clientsUseCases } = clinic;
  const [kept, double] = await Promise.all(['kept', 'double'].map((id) => stores.clients.getById(id)));
  if (!kept || !double) throw new Error('Two clients are needed.');
  // The phones are made equal so that no note about a second number gets in. The cities differ
  // only in case.
  await stores.clients.saveMany([
    { ...kept, street: 'Rua Nova', city: 'Itu', notes: 'Liga à tarde' },
    { ...double, phone: kept.phone, street: 'Rua Velha', complement: 'Apto 12', city: 'ITU' },
  ]);
  await clientsUseCases.mergeClients.execute(merge);
  // "Apto 12" belongs to Rua Velha, so it must not fill the empty complement beside Rua Nova. The
  // other address goes on a line of its own above the existing notes.
  expect(await stores.clients.getById('kept')).toMatchObject({
    street: 'Rua Nova',
    complement: '',
    notes: 'Outro endereço: Rua Velha, Apto 12, ITU\nLiga à tarde',
  });
});

it('leaves everything as it was when a write fails', async () => {
  const { stores, clientsUseCases } = clinic;
  await stores.animals.upsert(anAnimal({ id: 'owned', clientId: 'double' }));
  // A plain error is no refusal, so it reaches the caller as a rejection instead of a result with
  // a code.
  vi.spyOn(stores.notasFiscais, 'listByClient').mockRejectedValue(new Error('Leitura falhou'));
  await expect(clientsUseCases.mergeClients.execute(merge)).rejects.toThrow('Leitura falhou');
  // The animal's old owner and the empty outbox show that nothing of the merge was kept.
  expect(await stores.animals.getById('owned')).toMatchObject({ clientId: 'double' });
  expect(await stores.outbox.listAll()).toEqual([]);
});

// Each row breaks one condition and leaves the others valid, so the code names the check that
// stopped it.
it.each([
  [{ userPermissions: [] }, 'PERMISSION_DENIED'],
  [{ sourceClientId: 'kept' }, 'SAME_CLIENT'],
  [{ sourceClientId: 'nobody' }, 'SOURCE_NOT_FOUND'],
  [{ targetClientId: 'nobody' }, 'TARGET_NOT_FOUND'],
  [{ targetClientId: 'archived' }, 'TARGET_ARCHIVED'],
])('refuses %j with %s', async (input, code) => {
  await clinic.stores.clients.upsert(aClient({ id: 'archived', deletedAt: TEST_NOW }));
  const result = await clinic.clientsUseCases.mergeClients.execute({ ...merge, ...input });
  expect(result).toMatchObject({ success: false, code });
});
