import { isEmail } from '@/lib/email.ts';
import { createId } from '@/lib/ids.ts';
import { formatDocument, formatPhone, storedPhoneOf } from '@/lib/input-masks.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { foldSearchText } from '@/lib/search-text.ts';
import { presentFields, readFields } from '@/lib/stored-values.ts';
import { isValidCnpj, isValidCpf, onlyDigits, taxNumberOf } from '@/lib/tax-numbers.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import {
  CLIENT_ADDRESS_FIELDS,
  CLIENT_SCHEMA_VERSION,
  type Client,
  type ClientStatus,
  type ClientType,
} from './client.ts';
import { parseCreditLimit } from './credit-limit.ts';

/** Texts that the form shows as they are stored. */
const PLAIN_TEXTS = [
  ...CLIENT_ADDRESS_FIELDS,
  ...(['name', 'tradeName', 'email', 'recurringProcedure', 'notes'] as const),
] as const;
type FormText =
  (typeof PLAIN_TEXTS)[number] | 'id' | 'document' | 'phone' | 'defaultTermDays' | 'creditLimit';

/** A client as the clients screen edits it: numbers as typed, document and phone with their punctuation. */
export interface ClientForm extends Record<FormText, string> {
  type: ClientType;
  status: ClientStatus;
  whatsapp: boolean;
}

export type ClientFormErrors = Partial<Record<keyof ClientForm, string>>;

export function createEmptyClientForm(): ClientForm {
  return {
    ...readFields({}, PLAIN_TEXTS, () => ''),
    id: '',
    type: 'PF',
    document: '',
    status: 'ativo',
    phone: '',
    whatsapp: false,
    defaultTermDays: '0',
    creditLimit: '0,00',
  };
}

export function clientToForm(client?: Client): ClientForm {
  if (!client) return createEmptyClientForm();
  return {
    ...readFields(client, PLAIN_TEXTS, String),
    id: client.id,
    type: client.type,
    document: formatDocument(client.document, client.type),
    status: client.status,
    phone: formatPhone(client.phone),
    whatsapp: client.whatsapp,
    defaultTermDays: String(client.defaultTermDays),
    creditLimit: String(client.creditLimit).replace('.', ','),
  };
}

/** The client with what was typed laid over it. What the form doesn't know stays as it is. */
export function applyClientForm(stored: Client | undefined, changes: Partial<ClientForm>): Client {
  const form = { ...clientToForm(stored), ...changes };
  refuseErrors(validateClientForm(form));
  const texts = readFields(form, PLAIN_TEXTS, (text) => String(text).trim());
  const document = taxNumberOf(form.document);
  const client = {
    ...texts,
    name: firstNonBlankText(form.name, form.tradeName),
    document,
    documentDigits: document,
    phone: storedPhoneOf(form.phone),
    stateCode: texts.stateCode.toUpperCase(),
    ibgeCode: onlyDigits(form.ibgeCode),
  };
  const now = new Date().toISOString();
  return {
    id: createId('client'),
    schemaVersion: CLIENT_SCHEMA_VERSION,
    createdAt: now,
    updatedAt: now,
    ...stored,
    // Deleted while somebody was typing: what they typed would vanish with the record.
    ...(stored?.deletedAt && { deletedAt: null, mergedIntoId: null }),
    ...client,
    type: form.type,
    status: form.status,
    whatsapp: form.whatsapp,
    defaultTermDays: readTermDays(form) || 0,
    creditLimit: parseCreditLimit(form.creditLimit),
    normalizedSearch: clientSearchText(client),
  };
}

/** Other writers of the stored search text put other fields into it; its readers bear with all of them. */
export function clientSearchText(
  client: Pick<Client, 'name' | 'tradeName' | 'document' | 'phone' | 'email' | 'city'>,
): string {
  const { name, tradeName, document, phone, email, city } = client;
  return foldSearchText([name, tradeName, document, phone, email, city].join(' '));
}

/** Empty for a valid form; otherwise in the order of its fields. */
export function validateClientForm(form: ClientForm): ClientFormErrors {
  const email = form.email.trim();
  const stateCode = form.stateCode.trim();
  return presentFields({
    name: firstNonBlankText(form.name, form.tradeName) ? null : 'Informe o nome ou nome fantasia.',
    document: findDocumentError(form.document),
    // A client may have several, "ana@haras.com;contas@haras.com".
    email: email === '' || email.split(/[;,/](?=.)/).every(isEmail) ? null : 'Informe um e-mail válido.',
    stateCode: stateCode === '' || stateCode.length === 2 ? null : 'UF deve conter 2 letras.',
    defaultTermDays: readTermDays(form) >= 0 ? null : 'Prazo padrão inválido.',
  });
}

/** The number of digits tells a CPF from a CNPJ: a company's papers may name its owner's CPF. */
function findDocumentError(document: string): string | null {
  const number = taxNumberOf(document);
  // Of a CNPJ with letters and a character short, only the digits would be stored.
  const isOfCompany = number.length === 14 || /\d\W?[a-z]/i.test(document);
  if (isOfCompany && !isValidCnpj(number)) return 'CNPJ inválido — confira os dígitos.';
  if (number.length === 11 && !isValidCpf(number)) return 'CPF inválido — confira os dígitos.';
  return null;
}

function readTermDays({ defaultTermDays }: ClientForm): number {
  return Number.parseInt(defaultTermDays || '0', 10);
}
