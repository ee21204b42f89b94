/*
 * Builds the export of a client's personal data: the records are wrapped with a format version, a
 * time and a notice, turned into indented JSON, and given a file name made from the client's name
 * and the export time.
 */
import type { Client } from './client.ts';

export const CLIENT_DATA_EXPORT_NOTICE =
  'Exportação de dados pessoais atendendo à LGPD (Lei 13.709/2018), Art. 18, incisos II (acesso) e V (portabilidade). Formato estruturado e interoperável (JSON).';

/** The file that the client gets, from all that the clinic holds about them. */
export function buildClientDataExport<Records extends { subject: Client }>(
  records: Records,
  exportedAt = new Date().toISOString(),
) {
  // The records are spread last, so a key such as notice among them would replace the value set
  // here.
  return { formatVersion: 1, exportedAt, notice: CLIENT_DATA_EXPORT_NOTICE, ...records };
}

export function serializeClientDataExport(data: ReturnType<typeof buildClientDataExport>): string {
  return JSON.stringify(data, null, 2);
}

/**
 * The time has to be in ISO form, as its first ten characters serve as the date.
 */
export function clientDataExportFileName({ name }: Pick<Client, 'name'>, exportedAt: string): string {
  // NFD splits accents from their letters so that they can be removed: "José D'Ávila" becomes
  // "jose-d-avila". A name with no plain letter or digit left ends up empty and is replaced by
  // "titular".
  const plainName = name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zA-Z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()
    .slice(0, 40);
  return `lgpd-dados-${plainName || 'titular'}-${exportedAt.slice(0, 10)}.json`;
}
