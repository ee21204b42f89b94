import { expect, it } from 'vitest';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { RecordWriters } from '@/store/types.ts';
import { isMergedKind } from '@/sync/model/merged-kinds.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { Device } from './installation/device.ts';
import { meetThreeDevices } from './three-devices.ts';

/** What the office changes in a record, and what the stable does without knowing of it. */
const EDITS = {
  clients: [{ phone: '31998421177' }, { city: 'Tiradentes' }],
  animals: [{ passport: 'BR-1' }, { coat: 'Tordilho' }],
  products: [{ salePrice: 15 }, { notes: 'Na geladeira' }],
  serviceRecords: [{ salePrice: 15 }, { notes: 'Só no haras' }],
  exams: [{ salePrice: 15 }, { notes: 'Em jejum' }],
  suppliers: [{ phone: '31998421177' }, { city: 'Tiradentes' }],
  purchaseOrders: [{ paymentTermDays: 30 }, { expectedDeliveryDate: '2026-04-10' }],
  encounterItems: [{ quantity: 3 }, { inventoryAppliedQuantity: 1, inventoryConsumedQuantity: 1 }],
  vaccineRecords: [{ batchNumber: 'L-7' }, { nextBoosterAt: '2027-03-10T15:00:00.000Z' }],
  clientCredits: [{ usedAmount: 50, availableAmount: 0, status: 'applied' }, { clientName: 'Ana Lima' }],
  batchCloses: [{ status: 'cancelled' }, { clientName: 'Ana Lima' }],
  payableTitles: [{ status: 'blocked' }, { notes: 'Boleto no e-mail' }],
  charges: [{ totalAmount: 60, paidAmount: 60, status: 'paid' }, { clientName: 'Ana Lima' }],
} satisfies Partial<Record<keyof RecordWriters, [PlainObject, PlainObject]>>;
type Kind = keyof typeof EDITS;

const KINDS = Object.keys(EDITS) as Kind[];

async function change(device: Device, edit: 0 | 1 | null): Promise<void> {
  await device.run(async ({ records }) => {
    for (const kind of KINDS) {
      const writer = records[kind] as RecordWriter<{ id: string }>;
      const now = new Date().toISOString();
      const created = { id: kind, name: kind, syncStatus: 'pending_create', createdAt: now, updatedAt: now };
      await writer.change(kind, (stored) => ({
        ...created,
        ...stored,
        ...(edit !== null && EDITS[kind][edit]),
      }));
    }
  });
}

it.each(['office', 'stable'])(
  'what two people changed in one record stands, be it of any kind, when the %s sends first',
  async (first) => {
    const { a: office, b: stable, syncAll } = await meetThreeDevices();
    await change(office, null);
    await syncAll(office, stable);
    await change(office, 0);
    await change(stable, 1);
    await syncAll(...(first === 'office' ? [office, stable] : [stable, office]));

    for (const device of [office, stable]) {
      const records = await device.run(({ container, readRecords }) => readRecords(container));
      for (const kind of KINDS)
        expect(asPlainObject(records?.[`${kind} ${kind}`]), kind).toMatchObject(
          Object.assign({}, ...EDITS[kind]),
        );
    }
  },
);

it('knows each kind that is merged', async () => {
  const { a } = await meetThreeDevices();
  const kinds = await a.run(async ({ records }) => Object.keys(records).filter(isMergedKind));
  // Several people write into these at once; stories of their own tell of them.
  const told = ['encounters', 'hospitalizations', 'reproductionFichas', 'purchaseDocuments'];
  expect(kinds?.filter((kind) => !(kind in EDITS) && !told.includes(kind))).toEqual([]);
});
