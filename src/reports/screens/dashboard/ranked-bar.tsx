import { QuantityBar, Skeleton, type StatusTone } from '@/ui/index.ts';
import './monitoring.css';

interface RankedBarProps {
  amount: number;
  largest: number;
  tone: StatusTone;
}

/** An amount beside the largest of its list; even the smallest leaves a trace. */
export function RankedBar({ amount, largest, tone }: RankedBarProps) {
  return <QuantityBar share={amount > 0 ? Math.max(0.006, amount / largest) : 0} tone={tone} />;
}

const WIDTHS = ['100%', '82%', '64%', '46%', '28%'];

export function LoadingBars() {
  return (
    <div className="loading-bars" aria-busy="true">
      {WIDTHS.map((width) => (
        <Skeleton key={width} width={width} height={12} />
      ))}
    </div>
  );
}
