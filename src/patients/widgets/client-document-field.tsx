import { TextField, type TextFieldProps } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { formatDocument } from '@/lib/input-masks.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';

interface ClientDocumentFieldProps extends Pick<TextFieldProps, 'placeholder'> {
  form: RecordForm<ClientForm>;
}

/** The CPF of a person or the CNPJ of a company. A twelfth digit tells that it is a company. */
export function ClientDocumentField({ form, placeholder }: ClientDocumentFieldProps) {
  const { type } = form.form;
  const typeOf = (typed: string) => (onlyDigits(typed).length > 11 ? 'PJ' : type);
  return (
    <TextField
      {...form.field('document')}
      className="c3"
      label={type === 'PJ' ? 'CNPJ' : 'CPF'}
      placeholder={placeholder}
      inputMode="numeric"
      mask={(typed) => formatDocument(typed, type)}
      onChange={(document) => form.update({ document, type: typeOf(document) })}
    />
  );
}
