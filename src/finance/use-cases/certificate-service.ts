/*
 * Imports and removes the clinic's fiscal certificate on the device. An import checks the chosen
 * file locally, sends it with its password to the server for inspection, then stores the file as a
 * blob and the server's description as a fiscal record. The blob and the record belong together,
 * so both importing and clearing touch the two in turn.
 */
import { failureMessage } from '@/lib/failures.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { textOr } from '@/lib/stored-values.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { httpFetch } from '@/platform/http.ts';
import { logger } from '@/platform/log.ts';
import type { Stores } from '@/store/types.ts';
import { FISCAL_CERTIFICATE_SCHEMA_VERSION, type FiscalCertificate } from '../model/fiscal.ts';

const log = logger.module('certificate-service');

const CERTIFICATE_BLOB_KEY = 'fiscal:certificate:a1';
/**
 * 100 * 1024 is 102400 bytes. The check is strict, so a file of exactly that size still passes.
 */
const MAX_CERTIFICATE_BYTES = 100 * 1024;

export interface CertificateServiceDependencies {
  fetch: typeof httpFetch;
  baseUrl: string;
  files: { putBlob: (key: string, blob: Blob) => Promise<void>; deleteBlob: (key: string) => Promise<void> };
  fiscalConfig: Pick<Stores['fiscalConfig'], 'saveCertificate' | 'clearCertificate'>;
}

/** The clinic's A1 certificate on this device. The server reads it; its password is stored nowhere. */
export class CertificateService {
  private readonly deps: CertificateServiceDependencies;

  constructor(deps: CertificateServiceDependencies) {
    this.deps = deps;
  }

  importCertificate(file: File | null, password: string) {
    return answer(async () => {
      if (!file) return refuse('Selecione um arquivo .pfx ou .p12.');
      if (!password) refuse('Informe a senha do certificado.');
      if (!/\.(pfx|p12)$/i.test(file.name)) refuse('Arquivo inválido. Selecione um arquivo .pfx ou .p12.');
      if (file.size > MAX_CERTIFICATE_BYTES)
        refuse('Arquivo muito grande. Certificados A1 têm menos de 100KB.');
      // Inspection precedes both writes: a wrong password or an unreachable server ends the import
      // here, with whatever was stored earlier left untouched.
      const described = await this.inspect(file, password);
      await this.deps.files.putBlob(CERTIFICATE_BLOB_KEY, file);
      const certificate = toCertificate(described, file.name, new Date().toISOString());
      await this.deps.fiscalConfig.saveCertificate(certificate);
      const { cnpj, validUntil } = certificate;
      log.info('Certificado digital importado com sucesso', { cnpj, validUntil });
      return { certificate };
    });
  }

  async clearCertificate(): Promise<void> {
    // The file goes first. If deleting it fails, the record stays and the removal can be tried
    // again.
    await this.deps.files.deleteBlob(CERTIFICATE_BLOB_KEY);
    await this.deps.fiscalConfig.clearCertificate();
    log.info('Certificado digital removido do dispositivo.');
  }

  private async inspect(file: File, password: string): Promise<PlainObject> {
    const { fetch, baseUrl } = this.deps;
    if (!baseUrl) refuse('Servidor de sincronização não configurado. Configure a base da Sync API.');
    const body = new FormData();
    body.set('file', file);
    body.set('password', password);
    // Serves two failures: a request that never got an answer, and a successful answer whose body
    // can't be read as JSON.
    const unreachable = (error: unknown) =>
      refuse(
        `Falha ao conectar ao servidor: ${failureMessage(error) || 'Falha ao inspecionar certificado.'}`,
      );
    const response = await fetch(`${baseUrl}/fiscal/certificate/inspect`, { method: 'POST', body }).catch(
      unreachable,
    );
    if (response.ok) return asPlainObject(await response.json().catch(unreachable));
    return refuse(await readRefusal(response));
  }
}

/**
 * Turns an unsuccessful answer into the message to refuse with: the server's own error text, else
 * one with the status, such as "Erro 500 ao inspecionar certificado.". A body that isn't JSON is
 * logged and gives a fixed message, so that the parsing error doesn't hide the refusal.
 */
async function readRefusal(response: Response): Promise<string> {
  try {
    const { error } = asPlainObject(await response.json());
    return textOr(error) || `Erro ${response.status} ao inspecionar certificado.`;
  } catch (error) {
    log.warn('Falha ao ler payload de erro da inspeção remota do certificado.', {
      status: response.status,
      error: String(error),
    });
    return 'Erro desconhecido.';
  }
}

/**
 * Picks the known fields out of the server's description, so nothing else it sends gets stored.
 * Missing validity dates fall back to the time of the import.
 */
function toCertificate(described: PlainObject, fileName: string, now: string): FiscalCertificate {
  const text = (name: string) => textOr(described[name]);
  return {
    id: 'fiscal_certificate',
    schemaVersion: FISCAL_CERTIFICATE_SCHEMA_VERSION,
    uploadedAt: now,
    fileName,
    cnpj: text('cnpj'),
    subjectName: text('subjectName'),
    issuerName: text('issuerName'),
    serialNumber: text('serialNumber'),
    validFrom: text('validFrom') || now,
    validUntil: text('validUntil') || now,
    thumbprint: text('thumbprint'),
  };
}
