import { Badge } from '@/ui/index.ts';
import { useOnlineStatus } from './app-state.tsx';
import { useIsPhone } from './window-width.ts';

export function ConnectionBadge() {
  const isOnline = useOnlineStatus();
  // There the top bar says so already.
  if (useIsPhone() && isOnline) return null;
  return <Badge tone={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>;
}
