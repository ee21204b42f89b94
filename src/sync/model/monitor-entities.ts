import type { EntityCountKey } from './monitor.ts';

/** Under which names changes of the counted records are queued; earlier versions used some in the singular. */
export const QUEUED_TYPE_NAMES: Readonly<Record<EntityCountKey, readonly string[]>> = {
  clients: ['clients', 'client'],
  animals: ['animals', 'animal'],
  products: ['products', 'product'],
  inventoryMovements: ['inventoryMovements'],
  services: ['services', 'service', 'serviceRecords'],
  exams: ['exams', 'exam'],
  encounters: ['encounters', 'encounter'],
  encounterItems: ['encounterItems'],
  vaccineRecords: ['vaccineRecords'],
  charges: ['charges', 'charge'],
  payments: ['payments', 'payment'],
  installments: ['installments', 'installment'],
  batchCloses: ['batchCloses', 'batchClose'],
  clientCredits: ['clientCredits', 'clientCredit'],
  suppliers: ['suppliers', 'supplier'],
  payableTitles: ['payableTitles'],
  notasFiscais: ['notasFiscais'],
  notasFiscaisItems: ['notasFiscaisItems'],
};
