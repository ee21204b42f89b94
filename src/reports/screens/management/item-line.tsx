import type { ReactNode } from 'react';

/** On a phone, a row's text with its figure at the end of the line. */
export function ItemLine({ text, figure }: { text: ReactNode; figure: ReactNode }) {
  return (
    <span className="reports__line">
      <span>{text}</span>
      <span>{figure}</span>
    </span>
  );
}
