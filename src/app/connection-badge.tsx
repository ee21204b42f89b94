/*
 * Shows whether the app is online, redrawn only when that field changes.
 */
import { Badge } from '@/ui/index.ts';
import { useOnlineStatus } from './app-state.tsx';

export function ConnectionBadge() {
  const isOnline = useOnlineStatus();
  return <Badge tone={isOnline ? 'success' : 'warning'}>{isOnline ? 'Online' : 'Offline'}</Badge>;
}
