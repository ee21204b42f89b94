import { buildModuleUrl } from '@/app/module-urls.ts';

const PARAMETER = 'atendimentos';

/** Opens the batch closing with these visits ticked: `navigate('batch-closing', { href })`. */
export function buildBatchClosingUrl(encounterIds: readonly string[]): string {
  const search = `?${new URLSearchParams({ [PARAMETER]: encounterIds.join(' ') })}`;
  return buildModuleUrl('batch-closing', { search });
}

/** The visits that the address names. It names them once: coming back later begins afresh. */
export function takeTickedVisits(): string[] {
  const parameters = new URLSearchParams(window.location.search);
  const named = parameters.get(PARAMETER);
  if (named === null) return [];
  parameters.delete(PARAMETER);
  const search = parameters.size > 0 ? `?${parameters}` : '';
  window.history.replaceState(window.history.state, '', buildModuleUrl('batch-closing', { search }));
  return named.split(' ').filter(Boolean);
}
