/*
 * Shows whether the app is online, in a warning tone when it is not.
 */
import { useOnlineStatus } from '@/app/app-state.tsx';
import { Badge } from '@/ui/index.ts';

export function ConnectionBadge() {
  const isOnline = useOnlineStatus();
  return <Badge tone={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>;
}
