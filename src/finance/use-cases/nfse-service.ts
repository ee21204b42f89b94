/*
 * Sends service invoices to a server under one base URL, to be authorised or cancelled, and turns
 * the replies into plain result objects. Both public methods stop before any request if the base
 * URL is empty, then go through `post`, which reduces an exchange to either a failure text or a
 * status with a JSON object. Callers branch on `ok` instead of catching what the network throws.
 * Nothing is stored here, and no call depends on an earlier one.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { failureMessage } from '@/lib/failures.ts';
import { textOr, textOrAbsent } from '@/lib/stored-values.ts';
import { asPlainObject, type PlainObject } from '@/lib/values.ts';
import type { httpFetch } from '@/platform/http.ts';
import { logger } from '@/platform/log.ts';
import type { FiscalConfig, NotaFiscal, NotaFiscalItem } from '../model/fiscal.ts';

const log = logger.module('nfse-service');

export interface NfseTransmission {
  nota: NotaFiscal;
  items: readonly NotaFiscalItem[];
  config: FiscalConfig;
  company: CompanyProfile;
  certificatePassword: string;
}

/**
 * `retryable` decides what becomes of a note that failed: the transmission use case leaves it at
 * `pending_transmission` when true and marks it `rejected` when false.
 */
export type TransmitResult =
  | { ok: true; protocolo: string; codigoVerificacao: string; nfseNumero: string; xmlAutorizacao: string }
  | { ok: false; error: string; codigoErro?: string | undefined; retryable: boolean };

export type CancelResult = { ok: true; protocolo: string } | { ok: false; error: string };

/**
 * `failure` stands for an exchange without a usable JSON answer. A refusal by the server is the
 * other member, with `isSuccess` false.
 */
type Reply = { status: number; isSuccess: boolean; body: PlainObject } | { failure: string };

/** Has the clinic's server authorise and cancel service invoices. The certificate's password goes no other way. */
export class NfseService {
  private readonly fetch: typeof httpFetch;
  private readonly baseUrl: string;

  constructor(fetch: typeof httpFetch, baseUrl: string) {
    this.fetch = fetch;
    this.baseUrl = baseUrl;
  }

  /**
   * The rest pattern sends `items`, `config` and `certificatePassword` as they are, and would send
   * any field added to `NfseTransmission` too.
   */
  async transmit({ nota, company, ...request }: NfseTransmission): Promise<TransmitResult> {
    if (!this.baseUrl)
      return { ok: false, error: 'Servidor de sincronização não configurado.', retryable: false };
    const reply = await this.post('/fiscal/nfse/transmit', {
      nota: serializeNota(nota),
      company: serializeCompany(company),
      ...request,
    });
    // Without a readable answer the server's verdict is unknown, so the attempt may be repeated.
    if ('failure' in reply) {
      log.warn('Falha ao transmitir NFS-e', { notaId: nota.id, error: reply.failure });
      return { ok: false, error: reply.failure, retryable: true };
    }
    const { body, status } = reply;
    if (!reply.isSuccess) {
      const error = errorOf(reply);
      const codigoErro = textOrAbsent(body['codigoErro']);
      log.warn('NFS-e rejeitada pelo SEFAZ', { notaId: nota.id, error, codigoErro });
      // The server's own boolean wins; without one the status decides, so 503 may be retried and
      // 422 may not. A 200 whose body lacks `success: true` also ends up here, and is final unless
      // the body says otherwise.
      const { retryable } = body;
      return {
        ok: false,
        error,
        codigoErro,
        retryable: typeof retryable === 'boolean' ? retryable : status >= 500,
      };
    }
    const authorisation = {
      protocolo: textOr(body['protocolo']),
      codigoVerificacao: textOr(body['codigoVerificacao']),
      nfseNumero: textOr(body['nfseNumero']),
      xmlAutorizacao: textOr(body['xmlAutorizacao']),
    };
    const { protocolo, nfseNumero } = authorisation;
    log.info('NFS-e autorizada', { notaId: nota.id, protocolo, nfseNumero });
    return { ok: true, ...authorisation };
  }

  async cancel(nota: NotaFiscal, motivo: string, certificatePassword: string): Promise<CancelResult> {
    if (!this.baseUrl) return { ok: false, error: 'Servidor não configurado.' };
    const { id: notaFiscalId, nfseNumero, codigoVerificacao } = nota;
    const request = { notaFiscalId, nfseNumero, codigoVerificacao, motivo, certificatePassword };
    const reply = await this.post('/fiscal/nfse/cancel', request);
    if ('failure' in reply) return { ok: false, error: reply.failure };
    if (!reply.isSuccess) return { ok: false, error: errorOf(reply) };
    return { ok: true, protocolo: textOr(reply.body['protocolo']) };
  }

  /** A body that is no JSON is a broken connection or a proxy's page, whatever its status says. */
  private async post(path: string, request: object): Promise<Reply> {
    try {
      const response = await this.fetch(`${this.baseUrl}${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify(request),
      });
      const body = asPlainObject(await response.json());
      // Both must hold, and `success` has to be the boolean: the text "true" counts as a refusal.
      return { status: response.status, isSuccess: response.ok && body['success'] === true, body };
    } catch (error) {
      return { failure: failureMessage(error) || 'Falha de rede.' };
    }
  }
}

function errorOf({ body, status }: { body: PlainObject; status: number }): string {
  return textOr(body['error']) || `Erro ${status}`;
}

/**
 * Drops the stored XML texts and the `wasSent` mark by name. Whatever else a note has, later
 * fields included, goes to the server.
 */
function serializeNota({
  xmlRps: _rps,
  xmlAutorizacao: _authorisation,
  xmlCancelamento: _xml,
  wasSent: _sent,
  ...nota
}: NotaFiscal) {
  return nota;
}

function serializeCompany({ logoA: _first, logoB: _second, ...company }: CompanyProfile) {
  return company;
}
