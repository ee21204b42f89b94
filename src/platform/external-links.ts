import { isNativePlatform } from './native/bridge.ts';

/**
 * Opens the address in a window that can't reach back to the application nor see where it was opened from.
 * False when the browser blocked the window. `window.open` with "noopener" always gives null, and setting the
 * window's location sends the referrer: hence a blank window with a link of its own.
 */
export function openExternalUrl(url: string): boolean {
  // The shell hands the address to the system's browser; it knows no blank windows.
  if (isNativePlatform()) return window.open(url, '_blank') !== null;
  const opened = window.open('', '_blank');
  if (!opened) return false;
  opened.opener = null;
  const link = opened.document.createElement('a');
  link.href = url;
  link.rel = 'noreferrer';
  opened.document.body.append(link);
  link.click();
  return true;
}
