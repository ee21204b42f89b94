import { MISSING_VALUE } from '@/lib/formats.ts';
import './static-fields.css';

export interface StaticFieldsProps {
  /** Label and value; a value that is missing shows as "Não informado". */
  fields: readonly (readonly [label: string, value: string])[];
}

/** What a record says, to be read only. */
export function StaticFields({ fields }: StaticFieldsProps) {
  return (
    <dl className="static-fields">
      {fields.map(([label, value]) => (
        <div key={label}>
          <dt>{label}</dt>
          {value.trim() === '' || value === MISSING_VALUE ? (
            <dd className="muted">Não informado</dd>
          ) : (
            <dd>{value}</dd>
          )}
        </div>
      ))}
    </dl>
  );
}
