import { SlidersHorizontal } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { Field, IconButton, SearchInput } from '@/ui/index.ts';
import { useIsPhone } from './window-width.ts';

interface FilterBarProps {
  /** The columns are the screen's own; the search bears the name with "__search". */
  className: string;
  label: string;
  search: {
    id: string;
    label: string;
    placeholder: string;
    value: string;
    onChange: (text: string) => void;
  };
  /** On a phone they stay folded until they are asked for. */
  children: ReactNode;
}

/** The search over a list, with whatever else narrows it. */
export function FilterBar({ className, label, search, children }: FilterBarProps) {
  const isPhone = useIsPhone();
  const [isOpen, setIsOpen] = useState(false);
  const { label: searchLabel, ...input } = search;
  return (
    <search className={className} aria-label={label}>
      <Field className={`${className}__search`} label={searchLabel} htmlFor={search.id}>
        <SearchInput {...input} />
      </Field>
      {isPhone && (
        <IconButton
          icon={<SlidersHorizontal className="icon icon--20" />}
          label="Mais filtros"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        />
      )}
      {(!isPhone || isOpen) && children}
    </search>
  );
}
