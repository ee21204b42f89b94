/*
 * Checks the generated clinic in two ways: loaded into a test database, its references, bills and
 * stock must agree with each other, and generated twice from one seed, it must come out identical.
 */
import { expect, it } from 'vitest';
import { sumCents, toCents } from '@/lib/money.ts';
import { isValidCnpj, isValidCpf } from '@/lib/tax-numbers.ts';
import { getDatabase } from '@/store/database.ts';
import { openTestClinic } from '../test-clinic.ts';
import { generateClinic } from './generate-clinic.ts';
import { loadClinic } from './load-clinic.ts';

/**
 * Small enough to load quickly, yet large enough for more than 50 encounters.
 */
const SIZE = { clients: 60, years: 2, seed: 7 };

it('makes a clinic whose references and sums hold', async () => {
  const clinic = await openTestClinic();
  await loadClinic(getDatabase(), SIZE);

  const clients = await clinic.clients.list();
  const clientIds = new Set(clients.map((client) => client.id));
  const animalIds = new Set((await clinic.animals.list()).map((animal) => animal.id));
  const encounters = await clinic.encounters.list();
  expect(encounters.length).toBeGreaterThan(50);
  // Comparing with an empty list instead of a count makes a failure print the offending rows.
  expect(clients.filter(({ document }) => !isValidCpf(document) && !isValidCnpj(document))).toEqual([]);
  expect(encounters.filter((encounter) => !clientIds.has(encounter.clientId))).toEqual([]);
  expect(encounters.filter((encounter) => !encounter.animalIds.every((id) => animalIds.has(id)))).toEqual([]);

  for (const charge of await clinic.charges.list()) {
    const installments = await clinic.installments.listByCharge(charge.id);
    const payments = await clinic.payments.listByCharge(charge.id);
    // Added up in whole cents, because sums of decimal amounts can be off by a fraction.
    expect(sumCents(installments.map(({ totalDue }) => totalDue))).toBe(toCents(charge.totalAmount));
    expect(sumCents(payments.map(({ amount }) => amount))).toBe(toCents(charge.paidAmount));
  }
  for (const product of await clinic.products.list()) {
    const movements = await clinic.inventoryMovements.listByProductId(product.id);
    const moved = movements.map(({ movementType, quantity }) =>
      movementType === 'IN' ? quantity : -quantity,
    );
    // Purchases count as plus and all other movements as minus, so a lot of 42 with 30 used must
    // leave 12.
    expect(product.stockQuantity).toBe(moved.reduce((total, quantity) => total + quantity, 0));
  }
});

it('makes the same clinic again from the same seed', () => {
  // Fixed, because the default is the current time and would differ between the two runs.
  const today = new Date('2026-03-10T13:00:00.000Z');
  expect([...generateClinic({ ...SIZE, today })]).toEqual([...generateClinic({ ...SIZE, today })]);
});
