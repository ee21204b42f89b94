import { MaskedInput } from '@/app/fields/masked-input.tsx';
import { MISSING_VALUE } from '@/lib/formats.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { Input, type InputProps } from '@/ui/index.ts';
import type { ClientsScreenState } from './use-clients-state.ts';

/** What each section of the form is given. */
export interface ClientFields extends Pick<ClientsScreenState, 'form' | 'errors' | 'updateField'> {
  readOnly: boolean;
}

type TextField = {
  [Field in keyof ClientForm]: ClientForm[Field] extends string ? Field : never;
}[keyof ClientForm];

interface ClientFormFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'error' | 'readOnly'> {
  fields: ClientFields;
  field: TextField;
  mask?: (typed: string) => string;
}

/** A text of the client's form: its label, the control, then its error or else its hint. */
export function ClientFormField({ fields, field, mask, ...input }: ClientFormFieldProps) {
  const { form, errors, readOnly } = fields;
  // What is only read asks for nothing and gives no examples.
  const reading = readOnly && { readOnly, required: false, placeholder: MISSING_VALUE };
  const control = { ...input, ...reading, value: form[field], error: errors[field] };
  const change = (text: string) => fields.updateField(field, text);
  if (mask) return <MaskedInput {...control} mask={mask} onChange={change} />;
  return <Input {...control} onChange={(event) => change(event.target.value)} />;
}
