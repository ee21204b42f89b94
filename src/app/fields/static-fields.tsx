import { MISSING_VALUE } from '@/lib/formats.ts';
import { Fact, Facts } from '@/ui/index.ts';

export interface StaticFieldsProps {
  /** Label and value; a value that is missing shows as "Não informado". */
  fields: readonly (readonly [label: string, value: string])[];
  /** One below the other, for narrow panels. */
  inRows?: boolean;
}

/** What a record says, to be read only. */
export function StaticFields({ fields, inRows }: StaticFieldsProps) {
  return (
    <Facts inRows={inRows}>
      {fields.map(([label, value]) => (
        <Fact key={label} label={label}>
          {value.trim() === '' || value === MISSING_VALUE ? (
            <span className="muted">Não informado</span>
          ) : (
            value
          )}
        </Fact>
      ))}
    </Facts>
  );
}
