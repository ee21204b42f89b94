import type { ReactNode } from 'react';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { Fact, Facts } from '@/ui/index.ts';

export interface StaticFieldsProps {
  /** Label and value. */
  fields: readonly (readonly [label: string, value: ReactNode])[];
  /** What stands for a value that is missing. */
  missing?: string;
  /** One below the other, for narrow panels. */
  inRows?: boolean;
}

/** What a record says, to be read only. */
export function StaticFields({ fields, missing = 'Não informado', inRows }: StaticFieldsProps) {
  return (
    <Facts inRows={inRows}>
      {fields.map(([label, value]) => (
        <Fact key={label} label={label}>
          {isMissing(value) ? <span className="muted">{missing}</span> : value}
        </Fact>
      ))}
    </Facts>
  );
}

function isMissing(value: ReactNode): boolean {
  return typeof value === 'string' && ['', MISSING_VALUE].includes(value.trim());
}
