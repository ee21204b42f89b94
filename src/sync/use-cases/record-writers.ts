import { FICHA_PARTS } from '@/clinical/model/reproduction-parts.ts';
import { buildStayChange, countStayChange, nameStayChange } from '@/clinical/model/stay-changes.ts';
import { STAY_PARTS } from '@/clinical/model/stay-parts.ts';
import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import { CHARGE_PARTS } from '@/finance/model/charge-parts.ts';
import { PAYABLE_PARTS } from '@/finance/model/payable-parts.ts';
import { computeFieldHlc, stampAfter } from '@/platform/clock.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { type RecordParts, stampParts } from '../model/record-parts.ts';
import { latestStamp, type PartStamps, type StampedVersion } from '../model/version-stamps.ts';
import { fichasIn, keyOf, purchaseDocumentsIn, staysIn } from './keyed-records.ts';
import { KindWriter, type RecordKind, type SharedRecord, type WriterSurroundings } from './kind-writer.ts';

/** The kinds of record that people change and all devices share, and what differs between them. */
export function createRecordWriters(surroundings: WriterSurroundings & { stores: Stores }): RecordWriters {
  const { stores } = surroundings;
  const write = <Entity extends SharedRecord>(kind: RecordKind<Entity>) => new KindWriter(kind, surroundings);
  return {
    clients: write({ table: 'clients', store: stores.clients, stamp: stampFields }),
    animals: write({ table: 'animals', store: stores.animals, stamp: stampFields }),
    encounters: write({
      table: 'encounters',
      store: stores.encounters,
      stamp: stampPartsOf(ENCOUNTER_PARTS),
      isMerged: true,
    }),
    encounterItems: write({ table: 'encounterItems', store: stores.encounterItems }),
    vaccineRecords: write({ table: 'vaccineRecords', store: stores.vaccineRecords }),
    prescriptions: write({
      table: 'prescriptions',
      store: stores.prescriptions.withDeleted,
      event: { create: 'upsert' },
    }),
    hospitalizations: write({
      table: 'appState',
      store: staysIn(stores.appStateKV),
      name: 'hospitalizations',
      stamp: stampPartsOf(STAY_PARTS),
      isMerged: true,
      finish: (stay, stored) => countStayChange(stay, stored, getStoredTenantId()),
      buildChange: (stay, stored, baseRevision) =>
        buildStayChange(nameStayChange(stay, stored), stay, baseRevision),
    }),
    reproductionFichas: write({
      table: 'reproducaoFichas',
      store: fichasIn(stores.reproducaoKV),
      name: 'reproducao',
      event: { create: 'upsert' },
      stamp: stampPartsOf(FICHA_PARTS),
      isMerged: true,
    }),
    products: write({ table: 'products', store: stores.products }),
    serviceRecords: write({
      table: 'serviceRecords',
      store: stores.serviceRecords,
      name: 'services',
      event: { subject: 'service', upsert: 'update' },
    }),
    exams: write({ table: 'exams', store: stores.exams, event: { subject: 'exam', upsert: 'update' } }),
    inventoryMovements: write({ table: 'inventoryMovements', store: stores.inventoryMovements }),
    purchaseOrders: write({ table: 'purchaseOrders', store: stores.purchaseOrders }),
    purchaseDocuments: write({
      table: 'xmlImports',
      store: purchaseDocumentsIn(stores.xmlImportsKV),
      event: { subject: 'purchaseDocuments', create: 'upsert' },
      asSent: (document) => ({ ...document, id: keyOf(document) }),
      readRevisionNumber: ({ revisionNumber }) => revisionNumber,
    }),
    suppliers: write({ table: 'suppliers', store: stores.suppliers }),
    payableTitles: write({
      table: 'payableTitles',
      store: stores.payableTitles,
      stamp: stampPartsOf(PAYABLE_PARTS),
      isMerged: true,
    }),
    charges: write({
      table: 'charges',
      store: stores.charges,
      stamp: stampPartsOf(CHARGE_PARTS),
      isMerged: true,
    }),
    payments: write({ table: 'payments', store: stores.payments }),
    installments: write({ table: 'installments', store: stores.installments }),
    batchCloses: write({ table: 'batchCloses', store: stores.batchCloses }),
    clientCredits: write({ table: 'clientCredits', store: stores.clientCredits }),
    notasFiscais: write({ table: 'notasFiscais', store: stores.notasFiscais.withDeleted }),
    notasFiscaisItems: write({ table: 'notasFiscaisItems', store: stores.notasFiscaisItems.withDeleted }),
  };
}

/** Nobody merges these by their stamps. */
function stampFields(stored: StampedVersion | undefined, changed: StampedVersion): PartStamps {
  const { fieldHlc: previousFieldHlc = {}, ...previousRecord } = stored ?? {};
  const { fieldHlc: _outdated, ...nextRecord } = changed;
  return computeFieldHlc({ previousRecord, previousFieldHlc, nextRecord });
}

function stampPartsOf(parts: RecordParts) {
  return (stored: StampedVersion | undefined, changed: StampedVersion): PartStamps => {
    const earlier = latestStamp(Object.values(stored?.fieldHlc ?? {}));
    return stampParts(stored, changed, parts, stampAfter(earlier));
  };
}
