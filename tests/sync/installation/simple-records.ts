/*
 * Gives the remaining kinds of record one common way of being worked on: take the stored record or
 * begin a new one, put a text into a single field, and save it through the kind's writer. A
 * `SimpleKind` holds what differs between them. `noted` fills it in for records with a `notes`
 * field, while the others name their own field; both ways lead through `workOn` to
 * `workOnRecords`. `undeletable` then takes the deletion away where a kind must not offer one.
 */
import { type Exam, normalizeExamRecord, type ServiceRecord } from '@/catalog/model/billables.ts';
import { normalizeInventoryMovement } from '@/catalog/model/movements.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { normalizePrescription } from '@/encounters/domain/model/prescription.ts';
import { batchCloseFromServer } from '@/finance/model/batch-close.ts';
import { normalizeNotaFiscal, normalizeNotaFiscalItem } from '@/finance/model/fiscal-readers.ts';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import { installmentFromServer, normalizeClientCredit } from '@/finance/model/receivables.ts';
import { createEmptyPurchaseDocument } from '@/purchasing/model/document.ts';
import { normalizePurchaseOrder } from '@/purchasing/model/order-reader.ts';
import { createDefaultSupplierPayload } from '@/purchasing/model/supplier.ts';
import type { RecordWriters } from '@/store/types.ts';
import type { RecordWriter } from '@/sync/model/record-writer.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import type { Work } from './work.ts';
import { workOnRecords } from './written-records.ts';

/**
 * `read` and `write` have to deal with the same field, so that a text written to a record is found
 * there again. `write` returns a copy and leaves the record it was given as it is.
 */
interface SimpleKind<Entity> {
  list(): Promise<Entity[]>;
  /**
   * Called only when nothing is stored under the id. The result has to carry the known id, or the
   * text would end up in another record.
   */
  create(known: { id: string; createdAt: string; updatedAt: string }): Entity;
  read(record: Entity): string;
  write(record: Entity, text: string): Entity;
}

/** Notes in every kind of record that nobody works on in ways of its own. */
export function workOnSimpleRecords(container: ClinicContainer, records: RecordWriters) {
  // The result is spread into the table of `createClinicWork`, so each key here becomes a
  // `WorkName`.
  return {
    vaccineRecords: noted(records.vaccineRecords, container.vaccineRecords, normalizeVaccineRecord),
    serviceRecords: noted(records.serviceRecords, container.serviceRecords, createService),
    exams: noted(records.exams, container.exams, createExam),
    inventoryMovements: workOn(records.inventoryMovements, {
      list: () => container.inventoryMovements.list(),
      create: normalizeInventoryMovement,
      // A movement has its text in `note`, in the singular, which `noted` can't reach.
      read: ({ note }) => note,
      write: (movement, note) => ({ ...movement, note }),
    }),
    purchaseOrders: noted(records.purchaseOrders, container.purchaseOrders, normalizePurchaseOrder),
    suppliers: noted(records.suppliers, container.suppliers, (known) => ({
      ...createDefaultSupplierPayload(),
      ...known,
    })),
    payableTitles: noted(records.payableTitles, container.payableTitles, normalizePayableTitle),
    installments: undeletable(noted(records.installments, container.installments, installmentFromServer)),
    batchCloses: undeletable(noted(records.batchCloses, container.batchCloses, batchCloseFromServer)),
    clientCredits: undeletable(
      workOn(records.clientCredits, {
        list: () => container.clientCredits.list(),
        create: normalizeClientCredit,
        read: ({ reason }) => reason,
        write: (credit, reason) => ({ ...credit, reason }),
      }),
    ),
    prescriptions: workOn(records.prescriptions, {
      list: () => container.prescriptions.list(),
      create: normalizePrescription,
      // For a prescription the animal's name carries the text.
      read: ({ animalName }) => animalName,
      write: (prescription, animalName) => ({ ...prescription, animalName }),
    }),
    notasFiscais: workOn(records.notasFiscais, {
      list: () => container.notasFiscais.list(),
      create: normalizeNotaFiscal,
      read: ({ observacoes }) => observacoes,
      write: (invoice, observacoes) => ({ ...invoice, observacoes }),
    }),
    notasFiscaisItems: workOn(records.notasFiscaisItems, {
      list: () => container.notasFiscaisItems.list(),
      create: normalizeNotaFiscalItem,
      read: ({ descricao }) => descricao,
      write: (item, descricao) => ({ ...item, descricao }),
    }),
    reproducaoFichas: workOn(records.reproductionFichas, {
      // The store lists pairs of key and value. The values are normalized, so that `read` and
      // `write` get the same shape as from `create`.
      list: async () =>
        (await container.reproducaoKV.list()).map(({ value }) => normalizeReproductionFicha(value)),
      create: normalizeReproductionFicha,
      read: ({ observacoes }) => observacoes,
      write: (ficha, observacoes) => ({ ...ficha, observacoes }),
    }),
    xmlImports: undeletable(
      workOn(records.purchaseDocuments, {
        list: async () => (await container.xmlImportsKV.list()).map(({ value }) => value),
        // The known id is used twice, as the id and as the document key, so the two agree from the
        // start.
        create: (known) => ({ ...createEmptyPurchaseDocument(), ...known, documentKey: known.id }),
        read: ({ reviewNotes }) => reviewNotes,
        // Besides the text, each change raises the revision by one: a document at revision 3 is
        // written as 4. A new document is raised too, from the number that the empty one begins
        // with.
        write: (document, reviewNotes) => ({
          ...document,
          reviewNotes,
          revisionNumber: document.revisionNumber + 1,
        }),
      }),
    ),
  } satisfies Record<string, Work>;
}

function noted<Entity extends { id: string; updatedAt: string; notes: string }>(
  writer: RecordWriter<Entity>,
  store: { list(): Promise<Entity[]> },
  create: SimpleKind<Entity>['create'],
): Work {
  return workOn(writer, {
    // Wrapped in a function so that `list` is called on its store and keeps its `this`.
    list: () => store.list(),
    create,
    read: ({ notes }) => notes,
    write: (record, notes) => ({ ...record, notes }),
  });
}

/**
 * Adapts a `SimpleKind` to `workOnRecords`: listing and reading pass through unchanged, while
 * `create` and `write` are joined into a single change.
 */
function workOn<Entity extends { id: string; updatedAt: string }>(
  writer: RecordWriter<Entity>,
  { list, create, read, write }: SimpleKind<Entity>,
): Work {
  return workOnRecords({
    writer,
    store: { list },
    readText: read,
    // Preparing only binds the id and the text. The inner function does the work when it is handed
    // the stored record, so it builds on that state and not on one read earlier.
    prepareChange: async (id, text) => (stored) => {
      // One reading serves both dates. The device's clock moves on with each reading, so two of
      // them would date a new record as changed after it was created.
      const now = new Date().toISOString();
      // A stored record keeps its `updatedAt` in this step, since the time read above goes only
      // into a new one.
      return write(stored ?? create({ id, createdAt: now, updatedAt: now }), text);
    },
  });
}

/** A deletion of these would stay on the device that made it. */
function undeletable({ delete: _delete, ...work }: Work): Work {
  // The deletion is dropped from a copy; the work that was passed in still has it.
  return work;
}

function createService(known: { id: string; createdAt: string; updatedAt: string }): ServiceRecord {
  const texts = { name: 'Consulta', code: 'SRV-001', category: 'Clínica', notes: '' };
  const states = { workflowGrid: 'default', status: 'ATIVO', syncStatus: 'pending_create' } as const;
  // `known` is spread last, so its id and dates win over any default of the same name.
  return { schemaVersion: 1, salePrice: 100, ...texts, ...states, ...known };
}

function createExam(known: { id: string }): Exam {
  const exam = normalizeExamRecord({ name: 'Hemograma', ...known });
  // The normalizer's result may be empty by its type. With a name and an id given that isn't
  // expected, so it ends the run instead of passing as an exam.
  if (!exam) throw new Error('An exam has a name and an id.');
  return exam;
}
