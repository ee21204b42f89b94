import { useCallback, useEffect, useRef, useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import { onAppForeground } from '@/platform/lifecycle.ts';
import { onUpdateProgress } from '@/platform/native/updates.ts';
import {
  type AvailableUpdate,
  checkForNativeUpdate,
  dismissUpdateVersion,
  downloadAndInstallUpdate,
} from './native-update.ts';

const FIRST_CHECK_DELAY_MS = 2_000;
const CHECK_PERIOD_MS = 3_600_000;

type Progress = 'offered' | 'downloading' | 'handed-over';

/** The update on offer, if any, and how far its installation has come. */
export function useNativeUpdate() {
  const [update, setUpdate] = useState<AvailableUpdate | null>(null);
  const [progress, setProgress] = useState<Progress>('offered');
  const [percent, setPercent] = useState(0);
  const [errorText, setErrorText] = useState('');
  const check = useUpdateChecks(setUpdate);

  useEffect(
    () =>
      onAppForeground(() => {
        // Whoever comes back from the system's installer has declined: the dialog must let go of the screen.
        setProgress((current) => (current === 'handed-over' ? 'offered' : current));
        check();
      }),
    [check],
  );

  useEffect(() => (progress === 'downloading' ? onUpdateProgress(setPercent) : undefined), [progress]);

  async function install({ apkUrl }: AvailableUpdate): Promise<void> {
    setErrorText('');
    setPercent(0);
    setProgress('downloading');
    const failure = await downloadAndInstallUpdate(apkUrl);
    setErrorText(failure);
    setProgress(failure ? 'offered' : 'handed-over');
  }

  function dismiss({ versionCode }: AvailableUpdate): void {
    dismissUpdateVersion(versionCode);
    setUpdate(null);
  }

  return { update, isRunning: progress !== 'offered', percent, errorText, install, dismiss };
}

/** Looks for an update at the start, and after a sync when the last look was an hour ago. */
function useUpdateChecks(onFound: (update: AvailableUpdate) => void): () => void {
  const { lastSyncAt } = useAppField('syncSummary');
  const lastCheckedAt = useRef(0);

  const check = useCallback(() => {
    lastCheckedAt.current = Date.now();
    void checkForNativeUpdate().then((found) => {
      if (found) onFound(found);
    });
  }, [onFound]);

  useEffect(() => {
    const timer = setTimeout(check, FIRST_CHECK_DELAY_MS);
    return () => clearTimeout(timer);
  }, [check]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each sync is an occasion
  useEffect(() => {
    const elapsed = Date.now() - lastCheckedAt.current;
    // A clock that was set back would otherwise put the next check off for as long.
    if (elapsed < 0 || elapsed >= CHECK_PERIOD_MS) check();
  }, [lastSyncAt, check]);

  return check;
}
