import { MISSING_VALUE } from '@/lib/formats.ts';
import { Fact, Facts } from '@/ui/index.ts';

export interface StaticFieldsProps {
  /** Label and value; a value that is missing shows as "Não informado". */
  fields: readonly (readonly [label: string, value: string])[];
}

/** What a record says, to be read only. */
export function StaticFields({ fields }: StaticFieldsProps) {
  return (
    <Facts>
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
