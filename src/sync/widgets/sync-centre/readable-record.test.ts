import { aClient, anEncounter } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { createEmptyVitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import { describeDifferences } from './readable-record.ts';

it('compares the notes and vital signs of an encounter in the words of its screen', () => {
  const encounter = anEncounter({ animalIds: ['a', 'b'], animalNames: ['Trovão', 'Lua'], status: 'quote' });
  const { clinicalRecord } = encounter;
  const localRecord = {
    ...encounter,
    clinicalRecord: { ...clinicalRecord, diagnosis: 'Cólica espasmódica' },
    animalClinicalSnapshots: { b: { clinicalRecord: { ...clinicalRecord, prognosis: 'Reservado' } } },
    vitalSigns: { a: createEmptyVitalSigns(), b: { ...createEmptyVitalSigns(), fc: 52 } },
  };
  const remoteRecord = { ...encounter, status: 'completed', vitalSigns: { b: createEmptyVitalSigns() } };

  expect(describeDifferences({ localRecord, remoteRecord })).toEqual([
    'Diagnóstico: "Cólica espasmódica" → "—"',
    'FC (bpm) de Lua: "52" → "—"',
    'Prognóstico de Lua: "Reservado" → "—"',
    'Situação: "Orçamento" → "Finalizado"',
  ]);
});

it('finds no difference in what only the system keeps, nor between empty and missing', () => {
  const { email: _email, ...remoteRecord } = aClient({ fieldHlc: { name: '1' } });
  const localRecord = { ...remoteRecord, fieldHlc: {}, email: '', birthDate: '', deletedAt: null, tags: [] };
  expect(describeDifferences({ localRecord, remoteRecord })).toEqual([]);
});
