/*
 * Placeholders for a worklist and for a detail page while their data is loading. Both put their
 * grey bars into `LoadingRegion`, which carries what assistive technology gets to know, since each
 * bar hides itself from it. The counts of rows and sections come from the caller; the bars within
 * them are fixed by the two lists of constants.
 */
import type { ReactNode } from 'react';
import { Skeleton } from './skeleton.tsx';

interface LoadingRegionProps {
  className: string;
  title: string;
  description: string;
  children: ReactNode;
}

/**
 * The title is only the region's accessible name and the description goes into the `sr` paragraph,
 * so a caller that wants a visible heading has to pass it among the children.
 */
function LoadingRegion({ className, title, description, children }: LoadingRegionProps) {
  return (
    <section className={className} aria-label={title} aria-busy="true">
      <p className="sr">{description}</p>
      {children}
    </section>
  );
}

export interface LoadingWorklistProps {
  /**
   * An explicit `undefined` gives the default of 6; with 0 the head, the toolbar and the line of
   * titles still stand.
   */
  rows?: number | undefined;
  title?: string | undefined;
  description?: string | undefined;
}

/** Widths of a row's five cells: a name, three short details and an amount. */
const CELL_WIDTHS = ['72%', '58%', '64%', '48%', '56%'];

export function LoadingWorklist({
  rows = 6,
  title = 'Carregando lista',
  description = 'Os dados operacionais estão sendo preparados.',
}: LoadingWorklistProps) {
  return (
    <LoadingRegion className="erp-loading-list" title={title} description={description}>
      <div className="erp-loading-list__head">
        <div>
          <Skeleton width={96} height={10} />
          <Skeleton width={220} height={24} />
        </div>
        <Skeleton width={112} height={36} />
        <Skeleton width={132} height={36} />
      </div>
      <Skeleton className="erp-loading-list__toolbar" height={36} />
      <LoadingRow className="erp-loading-list__titles" height={8} />
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have nothing but their place
        <LoadingRow key={row} className="erp-loading-list__row" height={12} />
      ))}
    </LoadingRegion>
  );
}

/**
 * Serves the titles and the rows alike, so that their cells share the same widths. Each width is
 * also the React key of its cell, so two equal entries in `CELL_WIDTHS` would clash.
 */
function LoadingRow({ className, height }: { className: string; height: number }) {
  return (
    <div className={className}>
      {CELL_WIDTHS.map((width) => (
        <Skeleton key={width} width={width} height={height} />
      ))}
    </div>
  );
}

export interface LoadingWorkspaceProps {
  sections?: number | undefined;
  title?: string | undefined;
  description?: string | undefined;
}

/**
 * Only keys, never shown; their number decides how many field bars a section has. With the default
 * of 3 sections that makes 3 × 4 = 12.
 */
const FIELDS = ['first', 'second', 'third', 'fourth'];

export function LoadingWorkspace({
  sections = 3,
  title = 'Carregando painel',
  description = 'O conteúdo detalhado está sendo montado.',
}: LoadingWorkspaceProps) {
  return (
    <LoadingRegion className="erp-loading-detail" title={title} description={description}>
      <Skeleton width={240} height={24} />
      <Skeleton width={320} height={12} />
      {Array.from({ length: sections }, (_, section) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have nothing but their place
        <div key={section} className="erp-loading-detail__section">
          <Skeleton width={112} height={14} />
          <div className="erp-loading-detail__fields">
            {FIELDS.map((field) => (
              <Skeleton key={field} height={36} />
            ))}
          </div>
        </div>
      ))}
    </LoadingRegion>
  );
}
