/*
 * Draws the frame for the screens that come before the clinic's work: logo, the caller's content
 * and the app version over a decorative background. Logo and name come from the tenant's vertical;
 * the build label appears only as the version's tooltip.
 */
import type { ReactNode } from 'react';
import { formatAppVersion, formatBuildLabel } from '@/platform/build-identity.ts';
import './entrance-page.css';
import { useTenantVertical } from './vertical.ts';

/** What stands before the clinic's work: signing in, the first data of a device, a start that failed. */
export function EntrancePage({ children, isBusy }: { children: ReactNode; isBusy?: boolean }) {
  const { logoSrc, appName } = useTenantVertical();
  return (
    <div className="erp-entrance">
      <HorseshoeArt />
      <main className="erp-entrance__sheet" aria-busy={isBusy}>
        <div>
          <img className="erp-logo" src={logoSrc} alt={appName} />
          {children}
        </div>
        <p className="erp-entrance__version" title={formatBuildLabel()}>
          <span className="sr">Versão do aplicativo: </span>
          {formatAppVersion()}
        </p>
      </main>
    </div>
  );
}

/** The product's mark, larger than the window. */
function HorseshoeArt() {
  // "slice" fills the whole box and crops the excess, keeping the left and bottom edges in view.
  // The path begins and ends at y 905, below the 800 of the view box, so its open ends stay out of
  // sight.
  return (
    <svg
      className="erp-entrance__art"
      viewBox="0 0 640 800"
      preserveAspectRatio="xMinYMax slice"
      aria-hidden="true"
    >
      <path d="M196 905C84 762 44 610 84 482 124 352 222 280 360 280s236 72 276 202c40 128 0 280-112 423" />
      <circle cx="98" cy="640" r="19" />
      <circle cx="118" cy="474" r="19" />
      <circle cx="226" cy="330" r="19" />
      <circle cx="494" cy="330" r="19" />
      <circle cx="602" cy="474" r="19" />
      <circle cx="622" cy="640" r="19" />
    </svg>
  );
}
