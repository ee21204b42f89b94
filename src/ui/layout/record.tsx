import type { ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';
import { Section, type SectionProps } from './section.tsx';

export interface RecordDetailProps extends SectionProps {
  /** Viewing reads as a document: the disabled fields lose fill and line. */
  readOnly?: boolean | undefined;
}

/** An open record: the title of the `SurfaceCard` in it outranks the title of the module. */
export function RecordDetail({ readOnly = false, className, ...section }: RecordDetailProps) {
  const classes = joinClassNames('erp-operational-detail', readOnly && 'is-read-only', className);
  return <Section {...section} className={classes} />;
}

export interface ListAndRecordProps {
  /** The worklist with its search. Where both have no room, the record stands alone. */
  list: ReactNode;
  children: ReactNode;
}

export function ListAndRecord({ list, children }: ListAndRecordProps) {
  return (
    <div className="erp-list-and-record">
      <aside className="erp-rail">{list}</aside>
      {children}
    </div>
  );
}
