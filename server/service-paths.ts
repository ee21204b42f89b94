// Vite's configuration reads this file too, and it knows no "@/": no imports from src here.

/** Where the client finds its central server on its own address. */
export const CENTRAL_PATH = '/__sync_api__';

const LOOKUP_PATHS = ['/api/cep/', '/api/cnpj/', '/ws/', '/europepmc/', '/downloads/'];

export function isCentralCall(url = ''): boolean {
  return url.startsWith(`${CENTRAL_PATH}/`);
}

/** A call to one of the public services, which have stand-ins in development and tests. */
export function isLookup(url = ''): boolean {
  return LOOKUP_PATHS.some((path) => url.startsWith(path));
}
