/*
 * Builds valid records from defaults, with the caller's `known` fields laid over them. Each call
 * makes a new id for the record itself, but references to other records are fixed texts such as
 * `charge` or `encounter`, so a test that links records must pass the ids. Items, products and
 * charges are normalized after `known` is applied; the other records take it as given. Timestamps
 * come from the machine's clock.
 */
import { createEmptyProduct } from '@/catalog/model/new-product.ts';
import { normalizeProduct } from '@/catalog/model/product.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { createEncounterRecord, type Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  ENCOUNTER_ITEM_SCHEMA_VERSION,
  type EncounterItem,
  normalizeEncounterItem,
} from '@/encounters/domain/model/item.ts';
import { CHARGE_SCHEMA_VERSION, type Charge, normalizeCharge } from '@/finance/model/charge.ts';
import { deriveChargeStatus, deriveInstallmentStatus } from '@/finance/model/receivable-rules.ts';
import {
  createInstallment,
  type Installment,
  PAYMENT_SCHEMA_VERSION,
  type Payment,
} from '@/finance/model/receivables.ts';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { createId } from '@/lib/ids.ts';
import { type Animal, createEmptyAnimal } from '@/patients/model/animal.ts';
import { type Client, normalizeClient } from '@/patients/model/client.ts';

/*
 * Complete records for tests: name only what the test is about. All of them belong to Ana Souza and her mare
 * Estrela until told otherwise.
 */
const CLIENT = { clientId: 'client_ana', clientName: 'Ana Souza' };
/**
 * The ids that other records point to. `aClient` and `anAnimal` make new ids of their own, so pass
 * `client_ana` or `animal_estrela` when the reference has to lead somewhere.
 */
const ANIMAL = { animalId: 'animal_estrela', animalName: 'Estrela' };

export function aClient(known: Partial<Client> = {}): Client {
  return {
    ...normalizeClient({ name: CLIENT.clientName }),
    id: createId('client'),
    ...createdNow(),
    ...known,
  };
}

export function anAnimal(known: Partial<Animal> = {}): Animal {
  return {
    ...createEmptyAnimal(),
    ...CLIENT,
    id: createId('animal'),
    name: ANIMAL.animalName,
    species: 'Equino',
    sex: 'femea',
    ...known,
  };
}

/**
 * `animalIds` and `animalNames` go by place, so override both together.
 */
export function anEncounter(known: Partial<Encounter> = {}): Encounter {
  const encounter = createEncounterRecord(CLIENT.clientId, CLIENT.clientName, 'user_vet', {
    encounterNumber: 'ATD-2026-00001',
    initialStatus: 'in_progress',
  });
  return {
    ...encounter,
    id: createId('encounter'),
    animalIds: [ANIMAL.animalId],
    animalNames: [ANIMAL.animalName],
    ...known,
  };
}

/**
 * `known` goes through the normalizer too, so a deliberately malformed value may not survive as
 * written.
 */
export function anEncounterItem(known: Partial<EncounterItem> = {}): EncounterItem {
  return normalizeEncounterItem({
    id: createId('enc_item'),
    schemaVersion: ENCOUNTER_ITEM_SCHEMA_VERSION,
    encounterId: 'encounter',
    animalId: ANIMAL.animalId,
    type: 'service',
    catalogItemId: 'service_visit',
    catalogItemName: 'Consulta',
    catalogItemCode: 'SRV-001',
    quantity: 1,
    unitPrice: 100,
    ...createdNow(),
    ...known,
  });
}

export function aProduct(known: Partial<Product> = {}): Product {
  return normalizeProduct({ ...createEmptyProduct(), id: createId('product'), name: 'Flunixin', ...known });
}

/**
 * `total` sets gross, net and total alike, and the status follows from it and what is paid:
 * `aCharge({ total: 300, paidAmount: 100 })` derives it from 100 of 300. A `discountAmount` given
 * alone does not lower the net, and a `status` given outright wins.
 */
export function aCharge({ total = 100, ...known }: Partial<Charge> & { total?: number } = {}): Charge {
  const paidAmount = known.paidAmount ?? 0;
  return normalizeCharge({
    id: createId('charge'),
    schemaVersion: CHARGE_SCHEMA_VERSION,
    ...CLIENT,
    grossAmount: total,
    discountAmount: 0,
    netAmount: total,
    totalAmount: total,
    paidAmount,
    status: deriveChargeStatus({ status: 'pending', paidAmount, totalAmount: total }),
    dueAt: null,
    notes: '',
    ...createdNow(),
    ...known,
  });
}

/**
 * The amount is needed at creation already, before the rest of `known` is laid over. The due date
 * is the current day in UTC, the first ten characters of the timestamp.
 */
export function anInstallment(known: Partial<Installment> = {}): Installment {
  const { createdAt: now } = createdNow();
  const installment: Installment = {
    ...createInstallment({
      ...CLIENT,
      id: createId('installment'),
      chargeId: 'charge',
      installmentNumber: 1,
      totalInstallments: 1,
      amount: known.amount ?? 100,
      dueAt: now.slice(0, 10),
      now,
    }),
    ...known,
  };
  // Derived last, so that the caller's payments and due date count. It is judged at the machine's
  // clock, so a test with fixed dates should pass `status` itself.
  return { ...installment, status: known.status ?? deriveInstallmentStatus(installment, now) };
}

/**
 * One timestamp serves for receipt, creation and update; overriding `createdAt` does not move
 * `receivedAt`.
 */
export function aPayment(known: Partial<Payment> = {}): Payment {
  const now = createdNow();
  return {
    id: createId('payment'),
    schemaVersion: PAYMENT_SCHEMA_VERSION,
    chargeId: 'charge',
    amount: 100,
    method: 'pix',
    receivedAt: now.createdAt,
    notes: '',
    actorId: 'user_vet',
    actorLogin: 'vet',
    entryType: 'payment',
    ...now,
    ...known,
  };
}

/** Somebody who holds exactly these rights. */
export function aUserWho(...may: readonly PermissionCode[]): UserSnapshot {
  // Role codes and scopes stay empty, so the listed permissions are all that the snapshot grants
  // by name.
  return {
    id: 'user_ana',
    fullName: 'Ana Souza',
    login: 'ana',
    role: 'user',
    roleCodes: [],
    permissionSnapshot: may,
    scopeSnapshot: [],
    policyVersion: 2,
    crmv: '',
    crmvUf: null,
    crmvNumber: null,
    signature: null,
  };
}

/**
 * Read once, so that both stamps are equal to the millisecond.
 */
function createdNow() {
  const now = new Date().toISOString();
  return { createdAt: now, updatedAt: now };
}
