/*
 * Finds, by the name of a record kind, which pieces of it are compared on their own when two
 * versions meet. The table gathers the part lists that the model modules define, and a kind
 * without an entry falls back to WHOLE_FIELDS. `satisfies` checks the keys against NamedKind
 * without widening the table's type.
 */
import { COMPANY_PARTS } from '@/admin/model/company-parts.ts';
import { APPOINTMENT_PARTS } from '@/clinical/model/appointment-parts.ts';
import { FICHA_PARTS } from '@/clinical/model/reproduction-parts.ts';
import { STAY_PARTS } from '@/clinical/model/stay-parts.ts';
import { ENCOUNTER_PARTS } from '@/encounters/domain/model/encounter-parts.ts';
import { ITEM_PARTS } from '@/encounters/domain/model/item-parts.ts';
import { BATCH_PARTS, CHARGE_PARTS, CREDIT_PARTS } from '@/finance/model/charge-parts.ts';
import { PAYABLE_PARTS } from '@/finance/model/payable-parts.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { ANIMAL_PARTS, CLIENT_PARTS } from '@/patients/model/patient-parts.ts';
import { ORDER_PARTS } from '@/purchasing/model/order-parts.ts';
import { SUPPLIER_PARTS } from '@/purchasing/model/supplier.ts';
import type { NamedKind } from '../model/kind-names.ts';
import { type RecordParts, WHOLE_FIELDS } from '../model/record-parts.ts';

/** What counts for itself when two versions meet, where that isn't simply each field. */
const PARTS_OF_KINDS = {
  clients: CLIENT_PARTS,
  animals: ANIMAL_PARTS,
  encounters: ENCOUNTER_PARTS,
  encounterItems: ITEM_PARTS,
  agendaAppointments: APPOINTMENT_PARTS,
  company: COMPANY_PARTS,
  hospitalizations: STAY_PARTS,
  reproducao: FICHA_PARTS,
  purchaseOrders: ORDER_PARTS,
  suppliers: SUPPLIER_PARTS,
  vaccineRecords: { ...WHOLE_FIELDS, texts: ['notes'] },
  payableTitles: PAYABLE_PARTS,
  charges: CHARGE_PARTS,
  clientCredits: CREDIT_PARTS,
  batchCloses: BATCH_PARTS,
} satisfies Partial<Record<NamedKind, RecordParts>>;

/**
 * Takes any string, so a kind outside the table raises no error: 'charges' gives CHARGE_PARTS,
 * while 'stock' gives WHOLE_FIELDS.
 */
export function partsOf(kind: string): RecordParts {
  return isKeyOf(PARTS_OF_KINDS, kind) ? PARTS_OF_KINDS[kind] : WHOLE_FIELDS;
}
