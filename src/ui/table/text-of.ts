import type { ReactNode } from 'react';

/** The tooltip of a text that may be cut. */
export function textOf(content: ReactNode): string | undefined {
  return typeof content === 'string' ? content : undefined;
}
