import { foldSearchText } from '@/lib/search-text.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { textFields, textOr } from '@/lib/stored-values.ts';
import {
  asPlainObject,
  finiteNumberOr,
  firstNonBlankText,
  isNonBlankText,
  optionalString,
  type PlainObject,
  parseLocaleDecimal,
  storedFields,
} from '@/lib/values.ts';

export const CLIENT_SCHEMA_VERSION = 1;

export const CLIENT_STATUS_LABELS = { ativo: 'Ativo', inativo: 'Inativo' } as const;
export type ClientStatus = keyof typeof CLIENT_STATUS_LABELS;

export const CLIENT_ADDRESS_FIELDS = [
  'zipCode',
  'street',
  'streetNumber',
  'complement',
  'district',
  'city',
  'stateCode',
  'ibgeCode',
] as const;

/** A person or a company. */
export type ClientType = 'PF' | 'PJ';

/** Who owns patients and pays for the clinic's work. */
export interface Client {
  id: string;
  schemaVersion: number;
  type: ClientType;
  /** A company's legal name. */
  name: string;
  tradeName: string;
  /** CPF or CNPJ: digits only from the clients screen, as typed from elsewhere. */
  document: string;
  documentDigits: string;
  status: ClientStatus;
  phone: string;
  email: string;
  /** The phone number receives WhatsApp messages. */
  whatsapp: boolean;
  zipCode: string;
  street: string;
  streetNumber: string;
  complement: string;
  district: string;
  city: string;
  stateCode: string;
  ibgeCode: string;
  defaultTermDays: number;
  creditLimit: number;
  recurringProcedure: string;
  notes: string;
  normalizedSearch: string;
  /** For each field, the hybrid logical clock of its last local change. */
  fieldHlc?: Record<string, string>;
  /** Null once a deletion was undone. */
  deletedAt?: string | null;
  /** Who has all of this client's since both were found to be one person. */
  mergedIntoId?: string | null;
  /** Where an imported or rebuilt client came from. */
  raw?: PlainObject;
  createdAt: string;
  updatedAt: string;
}

/**
 * Restored backups, and deletions sent by the server, lack fields that every screen reads. Fields that only
 * a newer version knows are carried along.
 */
export function normalizeClient(value: unknown): Client {
  const stored = storedFields<Client>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, CLIENT_ADDRESS_FIELDS),
    ...textFields(stored, ['tradeName', 'document', 'documentDigits', 'phone', 'email']),
    ...textFields(stored, ['recurringProcedure', 'notes', 'normalizedSearch', 'createdAt', 'updatedAt']),
    id: optionalString(stored.id) ?? '',
    schemaVersion: finiteNumberOr(stored.schemaVersion, CLIENT_SCHEMA_VERSION),
    type: stored.type === 'PJ' ? 'PJ' : 'PF',
    name: textOr(stored.name, textOr(stored.tradeName)), // without it, the list would put them before all others
    status: stored.status === 'inativo' ? 'inativo' : 'ativo',
    whatsapp: Boolean(stored.whatsapp ?? true), // older than the question; nobody has said no
    defaultTermDays: finiteNumberOr(stored.defaultTermDays, 0),
    creditLimit: parseLocaleDecimal(stored.creditLimit) ?? 0,
  };
}

export function isNonEmptyId(id: unknown): id is string {
  return isNonBlankText(id);
}

export function clientDisplayName(client: Pick<Client, 'name' | 'tradeName'>): string {
  return firstNonBlankText(client.name, client.tradeName);
}

/** Restored records may lack both names; nobody could tell such clients apart in a list. */
export function hasClientName(client: Pick<Client, 'name' | 'tradeName'>): boolean {
  return clientDisplayName(client) !== '';
}

/** The order of the clients screen. Pickers go by the displayed name instead: see `sortClientsForSelection`. */
export function compareClientsByName(a: Pick<Client, 'name'>, b: Pick<Client, 'name'>): number {
  return compareAlphaNumeric(a.name.trim(), b.name.trim());
}

/** Two clients with the same key are the same client, entered twice. */
export function clientDuplicateKey(
  client: Pick<Client, 'name' | 'tradeName' | 'document' | 'email' | 'city'>,
): string {
  return JSON.stringify({
    name: foldSearchText(client.name),
    tradeName: foldSearchText(client.tradeName),
    document: foldSearchText(client.document),
    email: foldSearchText(client.email),
    city: foldSearchText(client.city),
  });
}

const byName = new Intl.Collator('pt-BR');

/** The clients that a picker can offer, in the order in which it shows them. */
export function sortClientsForSelection(clients: readonly Client[]): Client[] {
  return clients
    .filter((client) => isNonEmptyId(client.id) && hasClientName(client))
    .sort((a, b) => byName.compare(clientDisplayName(a), clientDisplayName(b)));
}
