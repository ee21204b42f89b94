/*
 * Grey bars that hold the place of content still to come, hidden from assistive technology, so
 * whoever shows them has to announce the loading.
 */
import { joinClassNames } from '../class-names.ts';

export interface SkeletonProps {
  width?: number | string | undefined;
  height?: number | string | undefined;
  borderRadius?: number | string | undefined;
  className?: string | undefined;
}

/**
 * React reads plain numbers as pixels and leaves strings such as '72%' as they are.
 */
export function Skeleton({ width = '100%', height = 20, borderRadius, className }: SkeletonProps) {
  return (
    <span
      className={joinClassNames('erp-skeleton', className)}
      aria-hidden="true"
      style={{ width, height, borderRadius }}
    />
  );
}

export function SkeletonCard() {
  return (
    <div className="erp-skeleton-card" aria-hidden="true">
      <Skeleton width={80} height={10} />
      <Skeleton width={48} height={26} />
    </div>
  );
}
