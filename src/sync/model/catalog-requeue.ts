/** What products, services and exams have in common here. */
interface CatalogRecord {
  id: string;
  syncStatus: string;
  updatedAt: string;
  deletedAt?: string;
}

/** The word for each kind in the type of its events. */
export const CATALOG_EVENT_WORDS = { products: 'product', services: 'service', exams: 'exam' } as const;

/** What to send of a catalog record whose earlier change was refused; its screen then shows "pending_" and this. */
export function requeueOperation({ deletedAt, syncStatus }: CatalogRecord): 'create' | 'update' | 'delete' {
  if (deletedAt) return 'delete';
  return syncStatus === 'pending_create' ? 'create' : 'update';
}
