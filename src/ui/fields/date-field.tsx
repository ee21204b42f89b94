import { CalendarDays } from 'lucide-react';
import { type FocusEvent, type KeyboardEvent, useContext, useRef, useState } from 'react';
import { IconButton } from '../buttons/icon-button.tsx';
import type { InputProps } from './input.tsx';
import { LabelledControl } from './labelled-control.tsx';
import { type DateDraft, LeftDates } from './left-dates.ts';
import { replacedDate } from './replaced-value.ts';
import { addDateSeparators, keepTime, readTypedDate, writeTypedDate } from './typed-date.ts';
import { useRepeatedWarning } from './unreadable-text.ts';

export interface DateFieldProps extends Omit<InputProps, 'value' | 'onChange' | 'type' | 'inputMode'> {
  /** yyyy-mm-dd, with its time yyyy-mm-ddThh:mm, or empty. */
  value: string;
  /** Left with a text that is no date, it hands over none and says so: the form must not be saved without it. */
  onChange: (value: string, unreadable?: string) => void;
  withTime?: boolean | undefined;
}

/** With the field's name: the message may be read in another step of the form. */
function nameUnreadable(label: InputProps['label']): string {
  return typeof label === 'string' ? `${label}: data inválida.` : 'Data inválida.';
}

/**
 * A date typed as dd/mm/aaaa. The browser's own date field follows the browser's language: in an English one
 * 03/12 would be read as December and stored as March. Its calendar still opens from the button.
 */
export function DateField(props: DateFieldProps) {
  const { label, helper, id, className, inputClassName, required, readOnly, ...field } = props;
  const { value, onChange, withTime = false, error, min, max, onBlur, onKeyDown, ...rest } = field;
  const left = useContext(LeftDates);
  const [draft, setDraft] = useState<DateDraft | null>(() => left?.get(onChange) ?? null);
  const calendar = useRef<HTMLInputElement>(null);
  /** What stood there before somebody began to type: on its way to a date, "0501" was a time. */
  const moment = useRef('');
  const shown = draft?.value === value ? draft : { text: writeTypedDate(value), isLeft: true };
  const isUnreadable = shown.isLeft && shown.text !== '' && value === '';

  useRepeatedWarning(error, isUnreadable, () => onChange('', nameUnreadable(label)));

  function report(text: string, date: string, isLeft: boolean) {
    const typed = { text, value: date, isLeft };
    setDraft(isLeft && date ? null : typed);
    const problem = isLeft && text !== '' && date === '' ? nameUnreadable(label) : undefined;
    if (problem) left?.set(onChange, typed);
    else left?.delete(onChange);
    if (date !== value || problem || isUnreadable) onChange(date, problem);
  }

  function type(text: string) {
    if (value && shown.isLeft) moment.current = value;
    const completed = text.startsWith(shown.text) ? addDateSeparators(text, withTime) : text;
    report(completed, readTypedDate(completed, withTime), false);
  }

  function finish() {
    if (shown.isLeft) return;
    const text = withTime ? keepTime(shown.text, moment.current) : shown.text;
    report(text, readTypedDate(text, withTime, new Date().getFullYear()), true);
  }

  return (
    <LabelledControl
      {...{ label, helper, id, className, required, readOnly }}
      error={error || (isUnreadable && 'Data inválida.')}
      controlClassName={inputClassName}
    >
      {(attributes) => (
        <span className="erp-date">
          <input
            placeholder={withTime ? 'dd/mm/aaaa hh:mm' : 'dd/mm/aaaa'}
            autoComplete="off"
            {...replacedDate}
            {...rest}
            {...attributes}
            type="text"
            inputMode="numeric"
            value={shown.text}
            onChange={(event) => type(event.target.value)}
            onBlur={(event: FocusEvent<HTMLInputElement>) => {
              finish();
              onBlur?.(event);
            }}
            onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
              // Enter saves a dialog without leaving the field.
              if (event.key === 'Enter') finish();
              onKeyDown?.(event);
            }}
          />
          {!rest.disabled && !readOnly && (
            <>
              <IconButton
                icon={<CalendarDays className="icon" />}
                label="Abrir calendário"
                tabIndex={-1}
                onClick={() => calendar.current?.showPicker()}
              />
              <input
                ref={calendar}
                type={withTime ? 'datetime-local' : 'date'}
                {...{ value, min, max }}
                tabIndex={-1}
                aria-hidden="true"
                onChange={(event) => onChange(event.target.value)}
              />
            </>
          )}
        </span>
      )}
    </LabelledControl>
  );
}
