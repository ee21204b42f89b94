import { toLocalDateString } from '@/lib/dates.ts';
import { isFiniteNumber, isNonBlankText, isOneOf, isPlainObject, storedFields } from '@/lib/values.ts';

/*
 * The backup file is one JSON document: `meta`, then `payloadBase64`, the encrypted JSON of `stores`, `blobEntries`,
 * `unsent` and `tenantId`. Early versions wrote its members in the clear beside `meta`. Files lie in drawers for years:
 * what is written here must stay readable.
 */

export const BACKUP_APP_NAME = 'OstrelVidoda';
export const BACKUP_FORMAT_VERSION = '2.0.0';
export const BACKUP_FILE_TYPE = 'application/json;charset=utf-8';
const READABLE_FORMAT_VERSIONS = ['1.0.0', '1.1.0', '1.2.0', BACKUP_FORMAT_VERSION] as const;

export const BACKUP_KDF_ITERATIONS = 600_000;
export const BACKUP_SALT_BYTES = 16;
export const BACKUP_IV_BYTES = 12;
export const BACKUP_PASSPHRASE_MIN_LENGTH = 12;

/** Their lists are empty in every file: they belong to the device, not to the clinic. */
export const BACKUP_EXCLUDED_STORES = ['authSessions', 'outbox', 'syncRecords'] as const;

export interface BackupProtection {
  mode: string;
  algorithm: string;
  kdf: string;
  iterations: number;
  saltBase64: string;
  ivBase64: string;
  ciphertextEncoding: string;
  excludedStores: readonly string[];
}

export interface BackupMeta {
  formatVersion: string;
  appName: string;
  databaseName: string;
  databaseVersion: number;
  exportedAt: string;
  exportedBy: string;
  totalRecords: number;
  protection?: BackupProtection;
}

/** `confirmation` is compared only where one is given. */
export function validateBackupPassphrase(passphrase: string, confirmation?: string): string | null {
  const trimmed = passphrase.trim();
  if (trimmed.length < BACKUP_PASSPHRASE_MIN_LENGTH) {
    return `Informe uma senha com pelo menos ${BACKUP_PASSPHRASE_MIN_LENGTH} caracteres.`;
  }
  const isConfirmed = confirmation === undefined || confirmation.trim() === trimmed;
  return isConfirmed ? null : 'A confirmação da senha não confere.';
}

/** Why the file can't be unlocked here, whatever the password; null when it can. */
export function refusalOfProtection(protection: BackupProtection): string | null {
  const { mode, algorithm, kdf } = protection;
  if (mode !== 'encrypted') return 'Modo de proteção de backup inválido.';
  if (algorithm !== 'AES-GCM-256' || kdf !== 'PBKDF2-SHA-256') {
    return 'Algoritmo de proteção do backup não suportado.';
  }
  return null;
}

export function describeProtection(saltBase64: string, ivBase64: string): BackupProtection {
  return {
    mode: 'encrypted',
    algorithm: 'AES-GCM-256',
    kdf: 'PBKDF2-SHA-256',
    iterations: BACKUP_KDF_ITERATIONS,
    saltBase64,
    ivBase64,
    ciphertextEncoding: 'base64',
    excludedStores: BACKUP_EXCLUDED_STORES,
  };
}

/** What a file says of itself, if this system wrote it. */
export function isBackupMeta(value: unknown): value is BackupMeta {
  const meta = storedFields<BackupMeta>(value);
  return (
    isOneOf(READABLE_FORMAT_VERSIONS, meta.formatVersion) &&
    meta.appName === BACKUP_APP_NAME &&
    meta.databaseName === BACKUP_APP_NAME &&
    isFiniteNumber(meta.databaseVersion) &&
    isFiniteNumber(meta.totalRecords)
  );
}

export type ProtectedBackupMeta = BackupMeta & { protection: BackupProtection };

export function isProtectedMeta(meta: BackupMeta): meta is ProtectedBackupMeta {
  return meta.formatVersion === BACKUP_FORMAT_VERSION && isPlainObject(meta.protection);
}

/** "Clínica-Boa-Vista-backup-2026-05-01-14h05.json" */
export function backupFileName(companyName: string, now = new Date()): string {
  const name = companyName.replace(/[^A-Za-z0-9À-ÿ]+/g, '-').slice(0, 24);
  const [hours, minutes] = [now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, '0'));
  return `${isNonBlankText(name) ? name : 'OST'}-backup-${toLocalDateString(now)}-${hours}h${minutes}.json`;
}
