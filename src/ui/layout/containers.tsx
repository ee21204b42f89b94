import type { ComponentProps } from 'react';
import { joinClassNames } from '../class-names.ts';

type ContainerProps = ComponentProps<'div'>;

export function SectionCard({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-section-card', className)} />;
}

export function ActionBar({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-actions', className)} />;
}

export function ContentStack({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-stack', className)} />;
}

export function MetricGrid({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-metrics', className)} />;
}

/** Twelve columns; a field takes `c3`, `c6` … as its class to span as many, and `whole-on-phone` for long choices. */
export function FormGrid({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-form-row', className)} />;
}

/** The figures of a worklist with its search beside them. */
export function WorklistTools({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-worklist-tools', className)} />;
}

/** The work and, to its right or after it, a `SupportingPanel`. */
export function WithSupport({ className, ...rest }: ContainerProps) {
  return <div {...rest} className={joinClassNames('erp-with-support', className)} />;
}

export function Divider() {
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a rule takes no focus
  return <hr className="erp-divider" aria-hidden="true" />;
}
