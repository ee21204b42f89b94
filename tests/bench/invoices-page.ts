/*
 * Prepares sixteen invoices in the browser and hands timeWriting a function that finalises one of
 * them at each call. Writing the XML and analysing it happen beforehand, so just the finalising is
 * left to be timed. The lines use products that the local database already holds.
 */
import { initializeLocalDatabase, productsRepository } from '@/container/index.ts';
import { importacaoXmlUseCases } from '@/container/purchasing.ts';
import { accessKeyOf, writeNfe } from '../support/nfe.ts';
import { BUYER } from '../support/purchasing-at-work.ts';
import type { Timings } from './compare.ts';
import { RawDatabase } from './raw-database.ts';
import { timeWriting } from './time-writing.ts';

const LINES = 40;
/** One to learn what is written, and one for each run of a comparison. */
const REPETITIONS = 16;

/** Finalising a large invoice, against the raw database that writes the same rows. */
export async function timeFinalizing(): Promise<Timings> {
  await initializeLocalDatabase();
  const raw = await RawDatabase.open();
  const products = await productsRepository.page({ index: 'code', limit: LINES });
  const { analyze, finalize } = importacaoXmlUseCases;
  const documents = await Promise.all(
    Array.from({ length: REPETITIONS }, (_, place) => {
      // From 900000 to 900015: each invoice has its own number, and its access key is made from
      // that.
      const number = String(900_000 + place);
      const lines = products.map(({ name, code }) => ({ name, code, quantity: 10, unitCost: 20 }));
      const xmlContent = writeNfe({ number, accessKey: accessKeyOf(number), lines });
      return analyze.analyzeXml({ xmlContent, fileName: `${number}.xml` });
    }),
  );
  return timeWriting(raw, () => {
    // Taken off the list, so no invoice is finalised twice; a call too many throws instead of
    // timing nothing.
    const document = documents.pop();
    if (!document) throw new Error('There are too few invoices.');
    // The lines written above name no lot, so each item is marked as allowed without one, and the
    // document carries the reason.
    const items = document.items.map((item) => ({ ...item, allowsMissingLotOverride: true }));
    return finalize.execute({
      document: { ...document, items, lotExpiryOverrideReason: 'Medição' },
      user: BUYER,
    });
  });
}
