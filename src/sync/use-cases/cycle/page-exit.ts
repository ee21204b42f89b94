/**
 * Calls back when the page is really left. "beforeunload" would also come when the user then answers the
 * browser's question with "stay".
 */
export function onPageExit(callback: () => void): () => void {
  if (typeof window === 'undefined') return () => {};
  window.addEventListener('pagehide', callback);
  return () => window.removeEventListener('pagehide', callback);
}
