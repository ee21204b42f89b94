import { clinicContainer } from '@tests/support/clinic-container.ts';
import { anEncounter, anEncounterItem } from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setDeviceKey } from '@/platform/device-values.ts';

const { returnVisits } = clinicContainer.encounterWorkspace;
const visit = anEncounter({ id: 'visit', encounterNumber: 'ATD-2026-00001', animalNames: ['Estrela'] });

let clinic: Awaited<ReturnType<typeof openTestClinic>>;
beforeEach(async () => {
  // In the evening it is tomorrow already by the world's clock.
  clinic = await openTestClinic('2026-03-11T01:00:00.000Z');
  await clinic.encounterItems.upsert(
    anEncounterItem({ id: 'line', encounterId: 'visit', type: 'service', catalogItemId: 'checkup' }),
  );
});

afterEach(() => void vi.unstubAllGlobals());

async function addService(workflowGrid: 'default' | 'agendamento') {
  await clinic.serviceRecords.upsert({
    id: 'checkup',
    schemaVersion: 1,
    name: 'Revisão',
    code: 'SRV-0001',
    category: '',
    salePrice: 100,
    workflowGrid,
    status: 'ATIVO',
    notes: '',
    syncStatus: 'synced',
    createdAt: '',
    updatedAt: '',
  });
}

async function propose() {
  const { proposal } = await returnVisits.propose(visit);
  if (!proposal) throw new Error('no return was proposed');
  return proposal;
}

it('proposes a return only where a billed service asks for it', async () => {
  await addService('default');
  expect(await returnVisits.propose(visit)).toEqual({ proposal: null });
  await addService('agendamento');
  expect((await propose()).form).toMatchObject({
    title: 'Retorno — Estrela',
    type: 'followup',
    startDate: '2026-04-09',
    startTime: '09:00',
    notes: 'Retorno gerado automaticamente a partir do atendimento ATD-2026-00001.',
  });
});

it('names a visit by its day while another device may have given its number to another patient', async () => {
  await addService('agendamento');
  stubStringStorage();
  setDeviceKey('device-key');
  const encounterDate = '2026-03-10T12:00:00.000Z';
  await clinic.foundation.createRecordWriters().encounters.put(visit);
  const { proposal } = await returnVisits.propose({ ...visit, encounterDate });
  expect(proposal?.form.notes).toBe('Retorno gerado automaticamente a partir do atendimento de 10/03/2026.');
});

it('moves the return that lies ahead, and leaves one that is over in the agenda', async () => {
  await addService('agendamento');
  const first = await propose();
  await returnVisits.schedule(first, first.form);
  const second = await propose();
  await returnVisits.schedule(second, { ...second.form, startDate: '2026-04-20' });
  const [moved, ...others] = await clinic.agenda.loadAgendaAppointments();
  expect(others).toEqual([]);
  expect(moved?.startAt.slice(0, 10)).toBe('2026-04-20');

  await clinic.agenda.changeAgendaAppointment(String(moved?.id), (stored) => {
    if (!stored) throw new Error('the return is gone');
    return { ...stored, status: 'done' };
  });
  const third = await propose();
  expect(third.form).toMatchObject({ id: '', status: 'scheduled', startDate: '2026-04-09' });
  await returnVisits.schedule(third, third.form);
  expect((await clinic.agenda.loadAgendaAppointments()).map(({ status }) => status)).toEqual([
    'scheduled',
    'done',
  ]);
});

it('is one appointment for two devices that schedule it offline: otherwise neither could delete it for both', async () => {
  await addService('agendamento');
  const ids: string[] = [];
  for (const startDate of ['2026-04-09', '2026-04-10']) {
    const proposal = await propose();
    await returnVisits.schedule(proposal, { ...proposal.form, startDate });
    ids.push(...(await clinic.agenda.loadAgendaAppointments()).map(({ id }) => id));
    // The other device knows of none.
    await clinic.appStateKV.put('agenda:appointments', []);
  }
  expect(ids).toEqual([ids[0], ids[0]]);
});
