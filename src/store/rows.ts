import type { Product } from '@/catalog/model/product-record.ts';
import type { ProductAtServer } from '@/catalog/model/shared-stock.ts';
import type { AuthSession, User } from '@/identity/model/user.ts';

/** A row of the tables that hold named values instead of records. */
export interface KeyValueRow {
  key: string;
  value: unknown;
  updatedAt: string;
}

/** Booleans are no index keys: the active users are found by this number. */
export type UserRow = User & { isActiveKey: 0 | 1 };

/** The one sign-in of the device, always under the same key. */
export type AuthSessionRow = Omit<AuthSession, 'id'> & {
  key: 'current';
  sessionId: string;
  updatedAt: string;
};

export type ProductRow = Product & {
  /** Never leaves the device. */
  atServer?: ProductAtServer;
};
