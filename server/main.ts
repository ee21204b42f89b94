/*
 * Turns the command line's options into one HTTP server, then finds it a port. Requests go first
 * to the services, and what they decline goes to the site built from the client's folder. A
 * failure during this start is printed and leaves exit code 1.
 */
import { existsSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createNodeHandler } from './central/node-handler.ts';
import { readOptions, type StartOptions } from './command-line.ts';
import { openServices } from './services.ts';
import { createSite } from './site.ts';

const USUAL_PORT = 4180;

try {
  const options = readOptions(process.argv.slice(2));
  const server = createHost(options);
  let port = options.port ?? USUAL_PORT;
  // With no port asked for, a taken 4180 leads to 4181 on the same server object; a port from the
  // options gets a single attempt.
  while (!(await listen(server, port))) {
    if (options.port !== null) throw new Error(`A porta ${port} está ocupada.`);
    port += 1;
  }
  console.log(`Ostrel Vidoda: http://localhost:${port}`);
} catch (failure) {
  console.error(failure instanceof Error ? failure.message : failure);
  process.exitCode = 1;
}

function createHost({ clientFolder, dataFolder, testControls }: StartOptions): Server {
  if (!existsSync(clientFolder)) throw new Error(`O aplicativo construído não está em ${clientFolder}.`);
  const services = openServices({ dataFolder, testControls });
  const handleSite = createNodeHandler(createSite(clientFolder));
  return createServer((request, response) => {
    if (!services.handle(request, response)) handleSite(request, response);
  });
}

/** False when another program has the port. */
function listen(server: Server, port: number): Promise<boolean> {
  return new Promise((resolve, reject) => {
    server.once('error', (failure) => {
      if ('code' in failure && failure.code === 'EADDRINUSE') resolve(false);
      else reject(failure);
    });
    // The callback of a failed attempt stays registered and runs at the later success, where its
    // settled promise ignores it.
    server.listen(port, 'localhost', () => resolve(true));
  });
}
