import { useEffect, useEffectEvent } from 'react';
import { onBackButton } from '@/platform/back-button.ts';

/** A phone's "back" closes what is open, in place of leaving the module. */
export function useBackButton(goBack: () => unknown, isActive = true): void {
  const close = useEffectEvent(goBack);
  useEffect(() => (isActive ? onBackButton(close) : undefined), [isActive]);
}
