/*
 * Translates between the hash of an address and a module key, and writes module addresses into the
 * history. Reading falls back to the dashboard; writing moves the path to the root and hands on
 * the present history state.
 */
import { isRouteKey, type RouteKey } from './modules.ts';

type Place = Pick<Location, 'pathname' | 'search' | 'hash'>;
type Entries = Pick<History, 'state' | 'pushState' | 'replaceState'>;

/** "#clientes", "#/clientes" and "#clientes/abc" all open the clients. */
export function parseModuleFromHash(hash: string): RouteKey {
  const key = hash.replace(/^#/, '').replace(/^\//, '').split('/')[0] ?? '';
  return isRouteKey(key) ? key : 'dashboard';
}

export function readModuleFromLocation(location: Pick<Place, 'hash'>): RouteKey {
  return parseModuleFromHash(location.hash);
}

/**
 * Without a location the query is dropped, which leaves "/#agenda".
 */
export function buildModuleUrl(key: RouteKey, location?: Pick<Place, 'search'>): string {
  return `/${location?.search ?? ''}#${key}`;
}

export function isAtModuleUrl(key: RouteKey, location: Pick<Place, 'pathname' | 'hash'>): boolean {
  return (location.pathname === '/' || location.pathname === '') && location.hash === `#${key}`;
}

/**
 * False, with the history untouched, when path and hash are right already.
 */
export function replaceModuleRoute(key: RouteKey, history: Entries, location: Place): boolean {
  if (isAtModuleUrl(key, location)) return false;
  history.replaceState(history.state, '', buildModuleUrl(key, location));
  return true;
}

export function pushModuleRoute(key: RouteKey, history: Entries, location?: Pick<Place, 'search'>): void {
  history.pushState(history.state, '', buildModuleUrl(key, location));
}
