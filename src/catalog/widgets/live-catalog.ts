import type { RecordSource } from '@/app/live-records.ts';
import {
  type Exam,
  normalizeExamRecord,
  normalizeExamRecords,
  normalizeServiceRecord,
  type ServiceRecord,
} from '@/catalog/model/billables.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { examsRepository, productsRepository, serviceRecordsRepository } from '@/container/index.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';

/** Inactive ones too; what a screen offers for sale or use is up to it. */
export const PRODUCTS: RecordSource<Product> = {
  table: 'products',
  listInPages: () => productsRepository.pages(),
  getById: (id) => productsRepository.getById(id),
  isListed,
  compare: compareByName,
};

/** Rows of services and exams lie as other devices sent them. */
export const SERVICES: RecordSource<ServiceRecord> = {
  table: 'serviceRecords',
  listInPages: async function* () {
    for await (const page of serviceRecordsRepository.pages()) yield page.map(normalizeServiceRecord);
  },
  getById: async (id) => {
    const service = await serviceRecordsRepository.getById(id);
    return service && normalizeServiceRecord(service);
  },
  isListed,
  compare: compareByName,
};

export const EXAMS: RecordSource<Exam> = {
  table: 'exams',
  listInPages: async function* () {
    for await (const page of examsRepository.pages()) yield normalizeExamRecords(page);
  },
  getById: async (id) => normalizeExamRecord(await examsRepository.getById(id)) ?? undefined,
  isListed,
  compare: compareByName,
};

function isListed(record: { deletedAt?: string }): boolean {
  return !record.deletedAt;
}

interface Named {
  name: string;
  code: string;
}

/** Of the same name, a product would jump behind the others whenever its stock changes. */
function compareByName(a: Named, b: Named): number {
  return compareAlphaNumeric(a.name, b.name) || compareAlphaNumeric(a.code, b.code);
}
