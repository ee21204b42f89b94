/*
 * Draws a row of numbered steps to move between. It keeps no state: the caller owns `current` and
 * changes it when `onSelect` reports a click.
 */
import { Check } from 'lucide-react';
import { joinClassNames } from '../class-names.ts';

export interface Step<Id extends string> {
  id: Id;
  title: string;
  detail?: string | undefined;
  /** `pending`: required, and still to do. */
  state: 'done' | 'pending' | 'optional';
}

export interface StepsProps<Id extends string> {
  label: string;
  steps: readonly Step<Id>[];
  /**
   * If it matches no step, none is marked as current.
   */
  current: Id;
  onSelect: (id: Id) => void;
}

/** What the colour and the tick say. */
const STATES = {
  done: 'concluído',
  pending: 'pendente obrigatório',
  optional: 'opcional sem dados',
};

/**
 * The label replaces the button's content for screen readers, so it spells out the state. A
 * pending second step shows 2 and is read as its title, "pendente obrigatório" and any detail;
 * once done, a tick replaces the number.
 */
export function Steps<Id extends string>({ label, steps, current, onSelect }: StepsProps<Id>) {
  return (
    <nav className="erp-steps" aria-label={label}>
      {steps.map(({ id, title, detail, state }, place) => (
        <button
          key={id}
          type="button"
          className={joinClassNames('erp-step', `is-${state}`)}
          aria-current={id === current ? 'step' : undefined}
          aria-label={`${title}: ${STATES[state]}.${detail ? ` ${detail}` : ''}`}
          title={detail ? `${title}: ${detail}` : title}
          onClick={() => onSelect(id)}
        >
          <i aria-hidden="true">{state === 'done' ? <Check className="icon" /> : place + 1}</i>
          <b>{title}</b>
          {detail && <small>{detail}</small>}
        </button>
      ))}
    </nav>
  );
}
