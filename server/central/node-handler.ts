import type { IncomingMessage, ServerResponse } from 'node:http';
import { failureResponse, Refusal } from './http.ts';

/** Set by the proxy in front of the server to the path that it took off. */
export const PREFIX_HEADER = 'X-Forwarded-Prefix';

/** Far above any file or change: one endless request must not take the memory of all. */
const MAX_BODY_BYTES = 32 * 1024 * 1024;

export interface HandlerOptions {
  /** The path that the server stands behind: taken off the address, and put in front of file addresses. */
  behind?: string;
}

export type NodeHandler = (
  request: IncomingMessage,
  response: ServerResponse,
  options?: HandlerOptions,
) => Promise<void>;

export function createNodeHandler(answer: (request: Request) => Promise<Response>): NodeHandler {
  return async (incoming, outgoing, { behind = '' } = {}) => {
    try {
      const body = await readBody(incoming);
      const reply = body
        ? await answer(toRequest(incoming, body, behind))
        : failureResponse(new Refusal('Pedido grande demais.', 413));
      const content = Buffer.from(await reply.arrayBuffer());
      const headers = { ...Object.fromEntries(reply.headers), 'content-length': content.length };
      outgoing.writeHead(reply.status, headers).end(content);
    } catch {
      // The device went away in the middle of its request, or a test drops the reply.
      outgoing.destroy();
    }
  };
}

/** Null for a body that is too large. It is read to its end all the same: before that nobody hears an answer. */
async function readBody(incoming: IncomingMessage): Promise<Buffer | null> {
  let chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of incoming) {
    size += chunk.length;
    if (size <= MAX_BODY_BYTES) chunks.push(chunk);
    else chunks = [];
  }
  return size <= MAX_BODY_BYTES ? Buffer.concat(chunks) : null;
}

function toRequest(incoming: IncomingMessage, content: Buffer, behind: string): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (typeof value === 'string') headers.set(name, value);
  }
  if (behind) headers.set(PREFIX_HEADER, behind);
  // Joined as text: parsing would read an address that begins with two slashes as another host.
  const address = `http://${incoming.headers.host ?? 'localhost'}${(incoming.url ?? '/').slice(behind.length)}`;
  const body = content.length > 0 ? new Uint8Array(content) : null;
  return new Request(address, { method: incoming.method ?? 'GET', headers, body });
}
