import { TextField, type TextFieldProps } from './text-field.tsx';

/** Another house number takes its place. Farms have words there, which go on: "Km 12, porteira azul". */
export function StreetNumberField(input: Omit<TextFieldProps, 'mask' | 'rows' | 'label'>) {
  return <TextField {...input} label="Número" isReplaced={!input.value.trim().includes(' ')} />;
}
