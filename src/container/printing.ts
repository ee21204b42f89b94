/*
 * Builds the printing use cases once, over the shared foundation and the company profile that
 * admin records supply.
 */
import { buildPrintingUseCases } from '@/printing/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, companyProfile } = foundationContainer;

export const { attachmentContents, attachmentPreparation, encounterPrinting, batchDossierPrinting } =
  buildPrintingUseCases(foundation, companyProfile);
