/*
 * Turns the application state into three items, for connectivity, sync and API, and draws each
 * with its tone; the wording is decided in the functions it calls.
 */
import { useAppState } from '@/app/app-state.tsx';
import { joinClassNames, ToneMark, toneClass } from '@/ui/index.ts';
import { apiStatusItem, connectivityStatusItem, syncStatusItem } from './status-items.ts';
import { readSyncCounts } from './sync-counts.ts';

/** One quiet line above each module: how the device, its sync and the server stand. */
export function StatusBar() {
  const { state } = useAppState();
  // The labels serve as React keys below, so they must differ.
  const items = [
    connectivityStatusItem(state.online),
    syncStatusItem(state.syncStatus, readSyncCounts(state)),
    apiStatusItem(state),
  ];
  // Being atomic, the region is announced whole when one item changes.
  return (
    <section
      className="erp-status"
      aria-label="Status global da aplicação"
      aria-live="polite"
      aria-atomic="true"
    >
      {items.map(({ label, value, tone }) => (
        <span key={label} className={joinClassNames(toneClass(tone))}>
          <ToneMark tone={tone} />
          <span>
            <b>{label}</b> {value}
          </span>
        </span>
      ))}
    </section>
  );
}
