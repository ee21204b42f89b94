import type { ReactNode } from 'react';
import { ActionBar, Button, FootBar, Menu, type MenuItem } from '@/ui/index.ts';
import { useIsPhone } from './window-width.ts';

interface RecordFootProps {
  /** On a phone they lie in a menu: other records have their main action under the thumb. */
  seldom: readonly MenuItem[];
  children: ReactNode;
}

/** The foot of a record that is read and not edited in place. */
export function RecordFoot({ seldom, children }: RecordFootProps) {
  const isPhone = useIsPhone();
  return (
    <FootBar end={!isPhone && seldom.length > 0 && <ActionBar>{seldom.map(toButton)}</ActionBar>}>
      {children}
      {isPhone && seldom.length > 0 && <Menu label="Mais ações" items={seldom} />}
    </FootBar>
  );
}

export function toButton({ label, tone, disabled, onSelect }: MenuItem) {
  return (
    <Button key={label} tone={tone} disabled={disabled} onClick={() => onSelect()}>
      {label}
    </Button>
  );
}
