import { type BatchClose, batchCloseFromServer } from '@/encounters/domain/model/batch-close.ts';
import type { NotaFiscal, NotaFiscalItem } from '@/finance/model/fiscal.ts';
import { notaFiscalFromServer, notaFiscalItemFromServer } from '@/finance/model/fiscal-readers.ts';
import {
  type ClientCredit,
  type Installment,
  installmentFromServer,
  normalizeClientCredit,
} from '@/finance/model/receivables.ts';
import type { EntityMapper } from './mappers.ts';

type ServerRecordReader<Entity> = Pick<EntityMapper<Entity>, 'toEntity'>;

/*
 * How the server's copies of these records are read before they are stored. Stored rows have readers of their
 * own, which the repositories use: what a record leaves out means something else on the two ways.
 */
export const installmentMapper: ServerRecordReader<Installment> = { toEntity: installmentFromServer };
export const batchCloseMapper: ServerRecordReader<BatchClose> = { toEntity: batchCloseFromServer };
export const clientCreditMapper: ServerRecordReader<ClientCredit> = { toEntity: normalizeClientCredit };
export const notaFiscalMapper: ServerRecordReader<NotaFiscal> = { toEntity: notaFiscalFromServer };
export const notaFiscalItemMapper: ServerRecordReader<NotaFiscalItem> = {
  toEntity: notaFiscalItemFromServer,
};
