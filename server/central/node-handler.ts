import type { IncomingMessage, ServerResponse } from 'node:http';

/** Set by the proxy in front of the server to the path that it took off. */
export const PREFIX_HEADER = 'X-Forwarded-Prefix';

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
      const reply = await answer(await toRequest(incoming, behind));
      const content = Buffer.from(await reply.arrayBuffer());
      const headers = { ...Object.fromEntries(reply.headers), 'content-length': content.length };
      outgoing.writeHead(reply.status, headers).end(content);
    } catch {
      // The device went away in the middle of its request, or a test drops the reply.
      outgoing.destroy();
    }
  };
}

async function toRequest(incoming: IncomingMessage, behind: string): Promise<Request> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (typeof value === 'string') headers.set(name, value);
  }
  if (behind) headers.set(PREFIX_HEADER, behind);
  // Joined as text: parsing would read an address that begins with two slashes as another host.
  const address = `http://${incoming.headers.host ?? 'localhost'}${(incoming.url ?? '/').slice(behind.length)}`;
  const body = chunks.length > 0 ? new Uint8Array(Buffer.concat(chunks)) : null;
  return new Request(address, { method: incoming.method ?? 'GET', headers, body });
}
