import { flushSync } from 'react-dom';

/**
 * Shows what was looked up. Somebody may already stand in one of the fields, about to type: that replaces what came,
 * where "Rua Nova" behind it would become "Rua dos HarasRua Nova".
 */
export function fillFields(fill: () => void): void {
  const field = document.activeElement instanceof HTMLInputElement ? document.activeElement : null;
  const before = field?.value;
  flushSync(fill);
  if (field?.value !== before) field?.select();
}
