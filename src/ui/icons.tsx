/*
 * Draws an icon that takes its colour from the surrounding text and is hidden from assistive
 * technology, so a button showing it alone needs its own label.
 */
import { joinClassNames } from './class-names.ts';

/** A speech bubble with a handset, drawn like the other outline icons. */
export function WhatsAppIcon({ className }: { className?: string | undefined }) {
  // The handset is scaled before it is moved: its x from 2 to 22 lands at 7.58 to 16.38, inside
  // the bubble.
  return (
    <svg
      className={joinClassNames('icon', className)}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d="M2.992 16.342a2 2 0 0 1 .094 1.167l-1.065 3.29a1 1 0 0 0 1.236 1.168l3.413-.998a2 2 0 0 1 1.099.092 10 10 0 1 0-4.777-4.719" />
      <path
        transform="translate(6.7 6.5) scale(.44)"
        fill="currentColor"
        stroke="none"
        d="M13.832 16.568a1 1 0 0 0 1.213-.303l.355-.465A2 2 0 0 1 17 15h3a2 2 0 0 1 2 2v3a2 2 0 0 1-2 2A18 18 0 0 1 2 4a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v3a2 2 0 0 1-.8 1.6l-.468.351a1 1 0 0 0-.292 1.233 14 14 0 0 0 6.392 6.384"
      />
    </svg>
  );
}
