import { useState } from 'react';
import { TextField, type TextFieldProps } from '@/app/fields/text-field.tsx';
import type { RecordForm } from '@/app/record-form.ts';
import { formatDocument } from '@/lib/input-masks.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';

interface ClientDocumentFieldProps extends Pick<TextFieldProps, 'placeholder'> {
  form: RecordForm<ClientForm>;
}

/** The CPF of a person or the CNPJ of a company. A twelfth digit, or a letter, tells that it is a company. */
export function ClientDocumentField({ form, placeholder }: ClientDocumentFieldProps) {
  const { type } = form.form;
  // Taken back, a digit too many must not leave a person as a company.
  const [wasPerson, setWasPerson] = useState(false);

  function typeOf(typed: string) {
    if (taxNumberOf(typed).length > 11 || /\d\W?[a-z]/i.test(typed)) return 'PJ';
    return wasPerson ? 'PF' : type;
  }

  function change(document: string) {
    const typed = typeOf(document);
    setWasPerson(typed === 'PJ' && (wasPerson || type === 'PF'));
    form.update({ document, type: typed });
  }

  return (
    <TextField
      {...form.field('document')}
      className="c3"
      label={type === 'PJ' ? 'CNPJ' : 'CPF'}
      placeholder={placeholder}
      inputMode="numeric"
      mask={(typed) => formatDocument(typed, typeOf(typed))}
      onChange={change}
    />
  );
}
