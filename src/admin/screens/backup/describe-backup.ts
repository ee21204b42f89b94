/*
 * Words the date and size of a backup as one Portuguese sentence for people.
 */
import type { BackupMeta } from '@/admin/model/backup-file.ts';
import { formatDateTimeBR } from '@/lib/formats.ts';

export function describeBackup({ exportedAt, totalRecords }: BackupMeta): string {
  return `Backup de ${formatDateTimeBR(exportedAt)} com ${totalRecords.toLocaleString('pt-BR')} registros.`;
}
