import { parseJson } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText, type PlainObject } from '@/lib/values.ts';
import { httpFetch } from '@/platform/http.ts';
import { joinApiUrl, SYNC_API_BASE_URL } from './base-address.ts';
import { buildPublicHeaders, buildSyncApiHeaders } from './device-headers.ts';

export const SYNC_API_TIMEOUT_MS = 15_000;
/** The public register of postal codes and companies. */
export const BRASIL_API_ORIGIN = 'https://brasilapi.com.br';

export interface SyncApiOptions {
  /** Error statuses whose body is an answer, not a failure. */
  allowStatuses?: readonly number[];
}

/** A reply with an error status. */
export class ErrorReply extends Error {
  readonly status: number;

  constructor(status: number, path: string, detail: string) {
    super(`HTTP ${status} em ${path}${detail && `: ${detail}`}`);
    this.status = status;
  }
}

/** Sends a request and gives the reply's JSON. Failures carry texts that may be shown to the user. */
export async function requestSyncApi(
  path: string,
  init: RequestInit = {},
  base: string = SYNC_API_BASE_URL,
  { allowStatuses = [] }: SyncApiOptions = {},
): Promise<PlainObject> {
  const { ok, status, text } = await sendWithinTimeLimit(path, init, base);
  const isError = !ok && !allowStatuses.includes(status);
  const body = readJson(text);
  if (body === undefined && ok) throw new Error(`Resposta inválida de ${path}: esperado JSON.`);
  if (!isError) return asPlainObject(body);
  const { error, message } = asPlainObject(body);
  throw new ErrorReply(status, path, firstNonBlankText(error, message));
}

export function postToSyncApi(
  path: string,
  body: object,
  base?: string,
  options?: SyncApiOptions,
): Promise<PlainObject> {
  return requestSyncApi(path, { method: 'POST', body: JSON.stringify(body) }, base, options);
}

async function sendWithinTimeLimit(path: string, init: RequestInit, base: string) {
  const timeLimit = new AbortController();
  const timer = setTimeout(() => timeLimit.abort(), SYNC_API_TIMEOUT_MS);
  const headers = base === BRASIL_API_ORIGIN ? buildPublicHeaders(init) : buildSyncApiHeaders(init);
  const signal = init.signal ? AbortSignal.any([init.signal, timeLimit.signal]) : timeLimit.signal;
  try {
    const response = await httpFetch(joinApiUrl(path, base), { ...init, headers, signal });
    // Reading the body counts too: a connection that dies half-way would hang the sync cycle.
    return { ok: response.ok, status: response.status, text: await response.text() };
  } catch (error) {
    throw isPlainCancellation(error) ? new Error(`Timeout ao acessar ${path}`) : error;
  } finally {
    clearTimeout(timer);
  }
}

/** A cancellation with a reason of the caller's own fails with that reason instead. */
function isPlainCancellation(error: unknown): boolean {
  return error instanceof DOMException && error.name === 'AbortError';
}

/** Null without a body, undefined when the text is no JSON. */
function readJson(text: string): unknown {
  return text.trim() === '' ? null : parseJson(text);
}
