/*
 * Joins a text input to a ruler that shows where a measurement lies against the normal range.
 * Label, helper, error and layout go to `LabelledControl`, which hands back attributes for the
 * input; the other props go straight to the input. The ruler appears if a range is given and takes
 * its numbers from there, not from the typed text.
 */
import { joinClassNames } from '../class-names.ts';
import { type AlertTone, toneClass } from '../tones.tsx';
import type { InputProps } from './input.tsx';
import { LabelledControl } from './labelled-control.tsx';
import { replacedText } from './replaced-value.ts';

export interface ReferenceRange {
  /** The ends of the ruler. */
  scale: readonly [from: number, to: number];
  /** What is normal for this animal. */
  normal: readonly [from: number, to: number];
  /**
   * Null draws no marker, while 0 is a measurement and does.
   */
  measured: number | null;
  /** Absent while the animal is within what is normal. */
  tone?: AlertTone | undefined;
}

export interface VitalSignFieldProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string;
  onChange: (text: string) => void;
  range?: ReferenceRange | undefined;
}

/** A measurement over a ruler with the normal range and the animal's own place. */
export function VitalSignField(props: VitalSignFieldProps) {
  const {
    label,
    helper,
    error,
    id,
    className,
    inputClassName,
    required,
    readOnly,
    range,
    onChange,
    ...rest
  } = props;
  return (
    <LabelledControl
      {...{ label, helper, error, id, className, required, readOnly }}
      controlClassName={inputClassName}
    >
      {(attributes) => (
        <span className="erp-vital">
          <input
            inputMode="decimal"
            autoComplete="off"
            {...replacedText}
            {...rest}
            {...attributes}
            onChange={({ target }) => onChange(target.value)}
          />
          {range && <Ruler {...range} />}
        </span>
      )}
    </LabelledControl>
  );
}

function Ruler({ scale: [from, to], normal, measured, tone }: ReferenceRange) {
  // Percent from the left, held within 0 to 100 so that a value off the scale stops at its end. On
  // a scale of 14 to 70, 24 gives 17.9 and 48 gives 60.7: a normal band with left 17.9% and right
  // 39.3%. The ends of the scale must differ, since their distance is the divisor.
  const place = (value: number) => (Math.min(Math.max((value - from) / (to - from), 0), 1) * 100).toFixed(1);
  return (
    <span className={joinClassNames('range', toneClass(tone))} aria-hidden="true">
      <i style={{ left: `${place(normal[0])}%`, right: `${100 - Number(place(normal[1]))}%` }} />
      {measured !== null && <u style={{ left: `${place(measured)}%` }} />}
    </span>
  );
}
