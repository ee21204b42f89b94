/*
 * Checks that an invoice entered, corrected or reversed on several devices ends up the same on all
 * of them, with its debts and stock counted once. The helpers each act on one device through its
 * own container, and `read` gathers status, debts and stock for comparison. Devices learn of each
 * other's work only through syncAll, so whatever lies between two such calls happens offline.
 */
import { expect, it } from 'vitest';
import type { PurchaseDocument } from '@/purchasing/model/document.ts';
import { accessKeyOf, type Nfe } from '../support/nfe.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/**
 * The lines come to 10 x 10 + 10 x 10 = 200, as do the two installments. Only Soro has a code that
 * matches the product made in meetWithProduct.
 */
const NFE: Nfe = {
  lines: [
    { name: 'Soro', code: 'soro', quantity: 10, unitCost: 10 },
    { name: 'Luva', quantity: 10, unitCost: 10 },
  ],
  installments: [
    { due: '2026-04-05', amount: 100 },
    { due: '2026-05-05', amount: 100 },
  ],
};
const documentKey = accessKeyOf('48213');

type Change = (document: PurchaseDocument) => PurchaseDocument;

/** What is linked to no product becomes one. */
const createMissing: Change = (document) => ({
  ...document,
  items: document.items.map((item) =>
    item.productId ? item : { ...item, resolutionStatus: 'CRIADO_DO_DOCUMENTO' },
  ),
});

function enter(device: Device) {
  return device.run(async ({ container, analyzeNfe, BUYER }) => {
    const document = createMissing(await analyzeNfe(container, NFE));
    return container.importacaoXmlUseCases.finalize.execute({ document, user: BUYER });
  });
}

function reopen(device: Device) {
  return device.run(({ container, BUYER }) =>
    container.importacaoXmlUseCases.reopen.execute({ documentKey, reason: 'Conferir', user: BUYER }),
  );
}

/**
 * An invoice has to be reopened before it can be finalized again, and it is read only after that,
 * so that the change applies to the reopened document.
 */
async function correct(device: Device, change: Change) {
  await reopen(device);
  return device.run(async ({ container, BUYER }) => {
    const stored = await container.xmlImportsKV.get(documentKey, null);
    if (!stored) throw new Error('The device has no such invoice.');
    return container.importacaoXmlUseCases.finalize.execute({ document: change(stored), user: BUYER });
  });
}

function read(device: Device) {
  return device.run(async ({ container }) => {
    const document = await container.xmlImportsKV.get(documentKey, null);
    const titles = await container.payableTitles.getBySourceKey(documentKey);
    const products = await container.products.list();
    return {
      invoice: [document?.status, document?.revisionNumber],
      owed: titles.map(({ dueAt, netAmount, status }) => [dueAt, netAmount, status]),
      stock: products.map(({ name, stockQuantity }) => [name, stockQuantity]).sort(),
    };
  });
}

async function meetWithProduct() {
  const clinic = await meetThreeDevices();
  await clinic.a.run(({ records, aProduct }) =>
    records.products.change('soro', () => aProduct({ id: 'soro', name: 'Soro', code: 'soro' })),
  );
  // Both devices must know Soro before they enter the invoice, so that they link the same product.
  await clinic.syncAll(clinic.a, clinic.b);
  return clinic;
}

it('owes an NF-e once that two devices entered offline', async () => {
  const { a, b, syncAll } = await meetWithProduct();
  for (const device of [a, b]) expect(await enter(device)).toMatchObject({ success: true });
  await syncAll(a, b);
  const [atA, atB] = [await read(a), await read(b)];
  // Two titles, not four, though each device made its own pair.
  expect(atA?.owed).toEqual([
    ['2026-04-05', 100, 'approved'],
    ['2026-05-05', 100, 'approved'],
  ]);
  expect(atB).toEqual(atA);
  // Each device created a Luva of its own, yet one must remain.
  expect(atA?.stock.map(([name]) => name)).toEqual(['Luva', 'Soro']);
});

it('brings corrections to all devices, also to one that left the invoice open', async () => {
  const { a, b, syncAll } = await meetWithProduct();
  await enter(a);
  await syncAll(a, b);
  // This leaves the invoice open on b while a corrects it.
  await reopen(b);
  const halve: Change = (document) => ({
    ...document,
    items: document.items.map((item) => ({ ...item, quantityPurchase: 5 })),
  });
  expect(await correct(a, halve)).toMatchObject({ success: true });
  await syncAll(a, b);
  // The 5 replace the 10 first received instead of adding to them, and a's finished revision wins
  // over the one left open on b.
  expect(await read(b)).toMatchObject({
    invoice: ['FINALIZADO', 3],
    stock: [
      ['Luva', 5],
      ['Soro', 5],
    ],
  });
  const reversed = await b.run(({ container, BUYER }) =>
    container.importacaoXmlUseCases.reverse.execute({ documentKey, reason: 'Devolvida', user: BUYER }),
  );
  expect(reversed).toMatchObject({ success: true });
  await syncAll(b, a);
  // The reversal on b builds on a's correction: it takes out 5 of each, down to 0, and cancels
  // both debts, whose amounts the correction had left alone.
  expect(await read(a)).toMatchObject({
    invoice: ['ESTORNADO_COMPENSATORIAMENTE', 4],
    owed: [
      ['2026-04-05', 100, 'cancelled'],
      ['2026-05-05', 100, 'cancelled'],
    ],
    stock: [
      ['Luva', 0],
      ['Soro', 0],
    ],
  });
});
