import type { IncomingMessage, ServerResponse } from 'node:http';
import { createNodeHandler } from './central/node-handler.ts';
import { createCentralServer } from './central/server.ts';
import { answerLookup } from './lookup-stubs.ts';
import { CENTRAL_PATH, isCentralCall, isLookup } from './service-paths.ts';

export interface ServicesOptions {
  dataFolder: string;
  /** Also puts stand-ins in the place of public services. */
  testControls: boolean;
}

export interface Services {
  /** False leaves the request to whoever serves the client's files. */
  handle(request: IncomingMessage, response: ServerResponse): boolean;
  close(): Promise<void>;
}

/** All that the client asks of a server, apart from its own files. */
export function openServices({ dataFolder, testControls }: ServicesOptions): Services {
  const central = createCentralServer({ dataFolder, testControls });
  const handleLookup = createNodeHandler(answerLookup);
  return {
    handle(request, response) {
      if (isCentralCall(request.url)) central.handle(request, response, { behind: CENTRAL_PATH });
      else if (testControls && isLookup(request.url)) handleLookup(request, response);
      else return false;
      return true;
    },
    close: central.close,
  };
}
