/*
 * Checks that records are compared and named in the words people see on screen, with stored codes,
 * ids and sync data kept out.
 */
import { aClient, anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { createEmptyVitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import { describeDifferences, recordName } from './readable-record.ts';

it('compares the notes and vital signs of an encounter in the words of its screen', () => {
  const encounter = anEncounter({ animalIds: ['a', 'b'], animalNames: ['Trovão', 'Lua'], status: 'quote' });
  const { clinicalRecord } = encounter;
  // Only Lua's values differ here. Trovão has empty vital signs on one side and none on the other,
  // which must not count as a difference.
  const localRecord = {
    ...encounter,
    clinicalRecord: { ...clinicalRecord, diagnosis: 'Cólica espasmódica' },
    animalClinicalSnapshots: { b: { clinicalRecord: { ...clinicalRecord, prognosis: 'Reservado' } } },
    vitalSigns: { a: createEmptyVitalSigns(), b: { ...createEmptyVitalSigns(), fc: 52 } },
  };
  const remoteRecord = { ...encounter, status: 'completed', vitalSigns: { b: createEmptyVitalSigns() } };

  // `toEqual` fixes the order of the lines as well as their wording.
  expect(describeDifferences({ localRecord, remoteRecord })).toEqual([
    'Diagnóstico: "Cólica espasmódica" → "—"',
    'FC (bpm) de Lua: "52" → "—"',
    'Prognóstico de Lua: "Reservado" → "—"',
    'Situação: "Orçamento" → "Finalizado"',
  ]);
});

it('finds no difference in what only the system keeps, nor between empty and missing', () => {
  const { email: _email, ...remoteRecord } = aClient({ fieldHlc: { name: '1' } });
  // Each field tests another kind of nothing: `fieldHlc` has no label, `email` is blank against
  // missing, `deletedAt` is null, and the empty `tags` turn blank only once joined.
  const localRecord = { ...remoteRecord, fieldHlc: {}, email: '', birthDate: '', deletedAt: null, tags: [] };
  expect(describeDifferences({ localRecord, remoteRecord })).toEqual([]);
});

it.each([
  [{ amount: 100, receivedAt: '2026-03-10T15:00:00.000Z', chargeId: 'c' }, 'R$ 100,00 · 10/03/2026'],
  [{ tradeName: ' ', legalName: 'Agrovet Ltda' }, 'Agrovet Ltda'],
  [{ catalogItemName: 'Consulta', encounterId: 'e' }, 'Consulta'],
  [{ encounterNumber: 'ATD-2026-00212', clientName: 'Ana', totalAmount: 5 }, 'ATD-2026-00212 · Ana'],
])('tells %j from others of its kind', (record, name) => {
  // Currency formatting puts a no-break space after "R$", which would not equal the plain space in
  // the expected name.
  expect(recordName(record).replaceAll('\u00a0', ' ')).toBe(name);
});
