import type { SelectOption } from '@/ui/index.ts';

/** The codes of a record's field as a `Select` offers them. */
export function toOptions(labels: Readonly<Record<string, string>>): SelectOption[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}
