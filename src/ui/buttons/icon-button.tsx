import type { ComponentProps, ReactNode } from 'react';
import { joinClassNames } from '../class-names.ts';

export interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon: ReactNode;
  /** Its accessible name, and its tooltip unless a `title` is given. */
  label: string;
}

export function IconButton({ icon, label, className, type = 'button', ...rest }: IconButtonProps) {
  return (
    <button
      title={label}
      {...rest}
      type={type}
      aria-label={label}
      className={joinClassNames('erp-iconbtn', className)}
    >
      {icon}
    </button>
  );
}
