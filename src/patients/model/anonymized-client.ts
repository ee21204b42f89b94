import { readFields } from '@/lib/stored-values.ts';
import { asPlainObject, isPlainObject } from '@/lib/values.ts';
import { CLIENT_ADDRESS_FIELDS, type Client } from './client.ts';

/** Clients may ask for their personal data to be erased; their medical and fiscal records have to stay. */
export const ANONYMIZED_CLIENT_NAME = 'Titular anonimizado (LGPD)';

export function isAnonymizedClient(client: Pick<Client, 'name'>): boolean {
  return client.name === ANONYMIZED_CLIENT_NAME;
}

export function anonymizeClientRecord(client: Client): Client {
  return withoutPersonalData(client);
}

/** Takes the copies that wait to be sent as well. `raw` holds the client as it was once imported. */
export function withoutPersonalData<Copy extends object>({ raw: _raw, ...client }: Copy & { raw?: unknown }) {
  return {
    ...client,
    name: ANONYMIZED_CLIENT_NAME,
    tradeName: '',
    document: '',
    documentDigits: '',
    phone: '',
    email: '',
    whatsapp: false,
    ...readFields({}, CLIENT_ADDRESS_FIELDS, () => ''),
    recurringProcedure: '',
    notes: '',
    normalizedSearch: ANONYMIZED_CLIENT_NAME.toLowerCase(),
  };
}

/** A visit of the client. What it was billed with names them as well. */
export function withoutClientName<Visit extends object>(visit: Visit) {
  const clientName = ANONYMIZED_CLIENT_NAME;
  const { financialSnapshot } = asPlainObject(visit);
  const isBilled = isPlainObject(financialSnapshot);
  return {
    ...visit,
    clientName,
    ...(isBilled && { financialSnapshot: { ...financialSnapshot, clientName } }),
  };
}
