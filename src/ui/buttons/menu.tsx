import { Ellipsis } from 'lucide-react';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  useEffect,
  useId,
  useRef,
  useState,
} from 'react';
import { joinClassNames } from '../class-names.ts';
import { Button } from './button.tsx';
import { IconButton } from './icon-button.tsx';

export interface MenuItem {
  label: string;
  icon?: ReactNode;
  tone?: 'danger' | undefined;
  disabled?: boolean | undefined;
  onSelect: () => unknown;
}

export interface MenuProps {
  /** What the actions are for: "Mais ações de Haras Serra do Cipó". */
  label: string;
  icon?: ReactNode;
  /** Beside the icon, where the icon alone says too little. */
  caption?: string;
  disabled?: boolean;
  items?: readonly MenuItem[];
  /** Buttons that bring dialogs or menus of their own. */
  children?: ReactNode;
}

const GAP_PX = 4;

/** The actions that have no place of their own. */
export function Menu(props: MenuProps) {
  const {
    label,
    icon = <Ellipsis className="icon icon--20" />,
    items = [],
    children,
    caption,
    disabled = false,
  } = props;
  const id = useId();
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState(false);

  useEffect(() => {
    if (!open) return;
    list.current?.querySelector('button')?.focus();
    // It stands still while the page moves on below it.
    const hide = () => list.current?.hidePopover();
    document.addEventListener('scroll', hide, true);
    return () => document.removeEventListener('scroll', hide, true);
  }, [open]);

  function select(item: MenuItem) {
    // First, so that a dialog opened by the action gives the focus back to the trigger.
    list.current?.hidePopover();
    item.onSelect();
  }

  function hideFirst({ target }: MouseEvent) {
    // Clicks into their dialogs arrive here too, and a menu among them opens beside this one.
    const isOwn = target instanceof Element && list.current?.contains(target);
    if (isOwn && !target.closest('[popovertarget]')) list.current?.hidePopover();
  }

  const opener = {
    ref: trigger,
    icon,
    disabled,
    'aria-haspopup': 'menu' as const,
    'aria-expanded': open,
    popoverTarget: id,
  };

  return (
    <>
      {caption ? (
        <Button {...opener} aria-label={label}>
          {caption}
        </Button>
      ) : (
        <IconButton {...opener} label={label} />
      )}
      <div
        ref={list}
        id={id}
        className="erp-menu"
        role="menu"
        aria-label={label}
        tabIndex={-1}
        popover="auto"
        onBeforeToggle={() => placeBeside(trigger.current, list.current)}
        onToggle={(event) => setOpen(event.newState === 'open')}
        onKeyDown={handleKey}
      >
        {items.map((item) => (
          <button
            key={item.label}
            type="button"
            role="menuitem"
            disabled={item.disabled}
            className={joinClassNames(item.tone && `is-${item.tone}`)}
            onClick={() => select(item)}
          >
            {item.icon}
            {item.label}
          </button>
        ))}
        {children && <div onClickCapture={hideFirst}>{children}</div>}
      </div>
    </>
  );
}

/** Towards the middle of the window, where there is room. */
function placeBeside(trigger: HTMLElement | null, list: HTMLElement | null): void {
  if (!trigger || !list) return;
  const box = trigger.getBoundingClientRect();
  const isLow = box.bottom > window.innerHeight / 2;
  const isRight = box.right > window.innerWidth / 2;
  list.style.top = isLow ? 'auto' : `${box.bottom + GAP_PX}px`;
  list.style.bottom = isLow ? `${window.innerHeight - box.top + GAP_PX}px` : 'auto';
  list.style.left = isRight ? 'auto' : `${box.left}px`;
  list.style.right = isRight ? `${window.innerWidth - box.right}px` : 'auto';
}

function handleKey(event: KeyboardEvent<HTMLElement>): void {
  // The browser closes the menu; the dialog around it must stay.
  if (event.key === 'Escape') event.stopPropagation();
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  event.preventDefault();
  const actions = [...event.currentTarget.querySelectorAll<HTMLElement>('button:not(:disabled)')];
  const at = actions.findIndex((action) => action.matches(':focus'));
  actions.at((at + (event.key === 'ArrowDown' ? 1 : -1)) % actions.length)?.focus();
}
