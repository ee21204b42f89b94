import type { FieldErrors } from '@/lib/refusal.ts';
import { isNonBlankText, parseLocaleDecimal } from '@/lib/values.ts';

/** Fields of a form that hold numbers, by their labels. */
export type NumberLabels<Form> = { readonly [Field in keyof Form]?: string };

/**
 * Numbers are typed as text: a browser's own number field drops what it can't read, and a temperature would be
 * missing without a word.
 */
export function findUnreadableNumbers<Form extends object>(
  form: Form,
  labels: NumberLabels<Form>,
): FieldErrors {
  const errors: Record<string, string> = {};
  for (const field in labels) {
    const typed = form[field];
    if (isNonBlankText(typed) && parseLocaleDecimal(typed) === null) {
      errors[field] = `${labels[field]}: informe só o número.`;
    }
  }
  return errors;
}

/** For numbers without which the rest means something else: empty fields too are refused. */
export function requireNumbers<Form extends object>(form: Form, labels: NumberLabels<Form>): FieldErrors {
  const errors: Record<string, string> = {};
  for (const field in labels) {
    if (!((parseLocaleDecimal(form[field]) ?? 0) > 0))
      errors[field] = `${labels[field]}: informe só o número.`;
  }
  return errors;
}
