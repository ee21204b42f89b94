/*
 * Builds the purchasing use cases once, over the shared foundation and the same company profile as
 * printing.
 */
import { buildPurchasingUseCases } from '@/purchasing/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, companyProfile } = foundationContainer;

export const { fornecedoresUseCases, comprasUseCases, importacaoXmlUseCases } = buildPurchasingUseCases(
  foundation,
  companyProfile,
);
