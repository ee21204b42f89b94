/*
 * Rewrites the stored products with the details a pharmacy and an invoice need, keeping what is
 * there and filling the rest with blanks, zeros or defaults. It also sets schemaVersion to 3,
 * whatever the row held.
 */
import { listOr, localeNumberOr, numberOr, textOr } from './stored-values.ts';
import type { UpgradeTransaction } from './transaction.ts';

/** Version 6: what the pharmacy and the invoice ask of a product, and its lots. */
export async function addProductPharmacyFields(transaction: UpgradeTransaction): Promise<void> {
  await transaction.table('products').rewrite((product) => {
    // Serves only as the fallback for avgCost and lastCost; the stored realCost itself is left as
    // it is. A product with a realCost of 12.5 and neither of the others gets 12.5 for both.
    const realCost = localeNumberOr(product.realCost, 0);
    return {
      ...product,
      ncm: textOr(product.ncm),
      cest: textOr(product.cest),
      cfop: textOr(product.cfop),
      anvisa: textOr(product.anvisa),
      principioAtivo: textOr(product.principioAtivo),
      concentracao: textOr(product.concentracao),
      viaAdministracao: textOr(product.viaAdministracao),
      classeTerapeutica: textOr(product.classeTerapeutica),
      storageConditions: textOr(product.storageConditions),
      formaFarmaceutica: product.formaFarmaceutica ?? '',
      tarja: product.tarja ?? '',
      controlado: Boolean(product.controlado),
      requiresPrescription: Boolean(product.requiresPrescription),
      especie: textOr(product.especie, 'Equino'),
      validityMonths: numberOr(product.validityMonths, 0),
      avgCost: numberOr(product.avgCost, realCost),
      lastCost: numberOr(product.lastCost, realCost),
      batches: listOr(product.batches),
      schemaVersion: 3,
    };
  });
}
