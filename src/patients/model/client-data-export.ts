import type { VaccineRecord } from '@/clinical/model/vaccine.ts';
import type { BatchClose } from '@/encounters/domain/model/batch-close.ts';
import type { Charge } from '@/encounters/domain/model/charge.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { ClientCredit, Installment, Payment } from '@/finance/model/receivables.ts';
import type { Animal } from './animal.ts';
import type { Client } from './client.ts';

export const CLIENT_DATA_EXPORT_NOTICE =
  'Exportação de dados pessoais atendendo à LGPD (Lei 13.709/2018), Art. 18, incisos II (acesso) e V (portabilidade). Formato estruturado e interoperável (JSON).';

/** All that the clinic holds about a client and the client's animals. */
export interface ClientRecords {
  subject: Client;
  animals: Animal[];
  encounters: Encounter[];
  vaccineRecords: VaccineRecord[];
  charges: Charge[];
  payments: Payment[];
  installments: Installment[];
  clientCredits: ClientCredit[];
  batchCloses: BatchClose[];
}

export interface ClientDataExport extends ClientRecords {
  formatVersion: 1;
  exportedAt: string;
  notice: string;
}

export function buildClientDataExport(
  records: ClientRecords,
  exportedAt = new Date().toISOString(),
): ClientDataExport {
  return { formatVersion: 1, exportedAt, notice: CLIENT_DATA_EXPORT_NOTICE, ...records };
}

export function serializeClientDataExport(data: ClientDataExport): string {
  return JSON.stringify(data, null, 2);
}

export function clientDataExportFileName({ name }: Pick<Client, 'name'>, exportedAt: string): string {
  const plainName = name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zA-Z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .toLowerCase()
    .slice(0, 40);
  return `lgpd-dados-${plainName || 'titular'}-${exportedAt.slice(0, 10)}.json`;
}
