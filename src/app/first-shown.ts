import { useState } from 'react';

/**
 * Which record a list shows beside it until somebody chooses one: the first, and the same one when a colleague's come
 * in before it. "Certificado", "Transmitir" or "Concluir" would else act on another under the same button.
 */
export function useFirstShown<Entry extends { id: string }>(listed: readonly Entry[]): Entry | undefined {
  const [shownId, setShownId] = useState<string>();
  const shown = listed.find(({ id }) => id === shownId) ?? listed[0];
  if (shown?.id !== shownId) setShownId(shown?.id);
  return shown;
}
