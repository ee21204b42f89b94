import { compareAlphaNumeric, compareCodeUnits } from '@/lib/sorting.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import { pickFields } from '@/lib/values.ts';
import type { ManualEntryForm, SupplierField } from './manual-entry-form.ts';
import { createDefaultSupplierPayload, type Supplier, type SupplierPayload } from './supplier.ts';
import { foldKey } from './values.ts';

export function supplierDisplayName({ legalName, tradeName, document, id }: Supplier): string {
  return [legalName, tradeName, document, id].map(trim).find(Boolean) ?? '';
}

/** "Campo Alto Distribuidora — 12.884.310/0001-57 · Campinas · supplier_1": no two suppliers have the same. */
export function supplierOptionLabel(supplier: Supplier): string {
  const name = supplierDisplayName(supplier);
  const tradeName = trim(supplier.tradeName);
  const extras = [tradeName === name ? '' : tradeName, supplier.document, supplier.city, supplier.id];
  const told = extras.map(trim).filter(Boolean);
  return told.length > 0 ? `${name} — ${told.join(' · ')}` : name;
}

/** By anything that names it, in whatever case; documents also by their digits alone. */
export function findSupplier(suppliers: readonly Supplier[], text: string): Supplier | undefined {
  const sought = foldKey(text);
  const digits = taxNumberOf(text);
  if (!sought) return undefined;
  return suppliers.find((supplier) => {
    const { id, legalName, tradeName, document, documentDigits } = supplier;
    const names = [id, supplierOptionLabel(supplier), legalName, tradeName, document, documentDigits];
    return names.some((name) => foldKey(name) === sought) || (digits !== '' && documentDigits === digits);
  });
}

/** What of a registered supplier an invoice carries. */
export function toSupplierPayload(supplier: Supplier): SupplierPayload {
  const fields = Object.keys(createDefaultSupplierPayload()) as (keyof SupplierPayload)[];
  return pickFields(supplier, fields);
}

export function fillSupplier(supplier: Supplier, pickedBy: SupplierField): Partial<ManualEntryForm> {
  return {
    supplierLegalName: supplierDisplayName(supplier),
    supplierDocument: supplier.document,
    supplierPayload: toSupplierPayload(supplier),
    supplierFilled: pickedBy === 'supplierLegalName' ? 'supplierDocument' : 'supplierLegalName',
  };
}

/** An unknown name typed over a known supplier's: with that one's CNPJ, the debt would be owed to it. */
export function forgetSupplier(
  { supplierPayload: known, supplierFilled: filled }: ManualEntryForm,
  typed: SupplierField,
): Partial<ManualEntryForm> {
  if (!known) return {};
  // One that was registered without a CNPJ has got it now.
  if (typed === 'supplierDocument' && !known.document) return { supplierFilled: '' };
  return {
    supplierPayload: null,
    supplierFilled: '',
    ...(filled && filled !== typed && { [filled]: '' }),
  };
}

export function compareSuppliers(a: Supplier, b: Supplier): number {
  return (
    compareAlphaNumeric(supplierDisplayName(a), supplierDisplayName(b)) ||
    compareCodeUnits(a.documentDigits, b.documentDigits) ||
    compareCodeUnits(a.id, b.id)
  );
}

function trim(text: string): string {
  return text.trim();
}
