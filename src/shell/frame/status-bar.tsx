import { useAppState } from '@/app/app-state.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { isOneOf } from '@/lib/values.ts';
import { joinClassNames, ToneMark, toneClass } from '@/ui/index.ts';
import { apiStatusItem, connectivityStatusItem, syncStatusItem } from './status-items.ts';
import { readSyncCounts } from './sync-counts.ts';

/** One quiet line above each module: how the device, its sync and the server stand. A phone only hears of what is wrong. */
export function StatusBar() {
  const { state } = useAppState();
  const [device, server] = [connectivityStatusItem(state.online), apiStatusItem(state)];
  const items = useIsPhone()
    ? [device, server].filter(({ tone }) => isOneOf(['warning', 'danger'], tone))
    : [device, syncStatusItem(state.syncStatus, readSyncCounts(state)), server];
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
