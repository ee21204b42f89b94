import { asPlainObject, type PlainObject } from '@/lib/values.ts';

/** What a route answers: an object goes out as JSON. */
export type Reply = Response | object;
export type Routes = Record<string, (request: Request) => Reply | Promise<Reply>>;

/**
 * An answer that the person at the device reads. It goes out with status 200 unless the client knows what
 * another one means: it shows an unexpected status as "HTTP 409 em /auth/…" in front of the text.
 */
export class Refusal extends Error {
  readonly status: number;
  readonly details: PlainObject;

  constructor(message: string, status = 200, details: PlainObject = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export function toResponse(reply: Reply): Response {
  const response = reply instanceof Response ? reply : Response.json(reply);
  response.headers.set('Access-Control-Allow-Origin', '*');
  return response;
}

export function failureResponse(failure: unknown): Response {
  if (failure instanceof Refusal) {
    const { message, status, details } = failure;
    return toResponse(Response.json({ success: false, error: message, ...details }, { status }));
  }
  console.error(failure);
  return toResponse(Response.json({ success: false, error: 'Erro interno do servidor.' }, { status: 500 }));
}

export function preflightResponse(): Response {
  return new Response(null, {
    status: 204,
    headers: {
      'Access-Control-Allow-Origin': '*',
      'Access-Control-Allow-Methods': 'GET, POST',
      'Access-Control-Allow-Headers': 'Content-Type, X-Device-Key, X-Device-Id, X-App-Version',
      'Access-Control-Max-Age': '86400',
    },
  });
}

export async function readJson(request: Request): Promise<PlainObject> {
  try {
    return asPlainObject(await request.json());
  } catch {
    throw new Refusal('Pedido inválido: esperado JSON.', 400);
  }
}

export async function readForm(request: Request): Promise<FormData> {
  try {
    return await request.formData();
  } catch {
    throw new Refusal('Pedido inválido: esperado um formulário com o arquivo.', 400);
  }
}
