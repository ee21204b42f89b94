import type { ReactNode } from 'react';
import './charts.css';

export interface ChartCardProps {
  title: string;
  /** What kind of view it is, at the end of the title's line: "Evolução". */
  eyebrow?: string | undefined;
  description?: string | undefined;
  children: ReactNode;
}

export function ChartCard({ title, eyebrow, description, children }: ChartCardProps) {
  return (
    <section className="chart-card">
      <header>
        <h3>{title}</h3>
        {eyebrow && <small>{eyebrow}</small>}
        {description && <p>{description}</p>}
      </header>
      {children}
    </section>
  );
}
