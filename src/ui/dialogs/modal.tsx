import { X } from 'lucide-react';
import { type MouseEvent, type PointerEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { IconButton } from '../buttons/icon-button.tsx';
import { joinClassNames } from '../class-names.ts';
import { runAfterTwoFrames, scrollElementToTop } from '../focus/focus.ts';
import { useModalFocusTrap } from './use-modal-focus-trap.ts';

export type ModalSize = 'sm' | 'md' | 'lg' | 'xl';

export interface ModalProps {
  open: boolean;
  title: ReactNode;
  description?: ReactNode;
  onClose?: (() => void) | undefined;
  footer?: ReactNode;
  /** What the form adds up to: beside it, with the actions beneath, and always in view. */
  aside?: ReactNode;
  toolbar?: ReactNode;
  size?: ModalSize | undefined;
  /** What shows of a long form: each part begins at its top. */
  part?: string;
  /** True unless the role is `alertdialog`. */
  closeOnOutsideClick?: boolean | undefined;
  closeOnEscape?: boolean | undefined;
  role?: 'dialog' | 'alertdialog' | undefined;
  showCloseButton?: boolean | undefined;
  children?: ReactNode;
}

export function Modal({ open, ...props }: ModalProps) {
  if (!open || typeof document === 'undefined') return null;
  return createPortal(<OpenModal {...props} />, document.body);
}

function OpenModal({
  title,
  description,
  onClose,
  footer,
  aside,
  toolbar,
  size = 'md',
  part,
  role = 'dialog',
  closeOnOutsideClick = role !== 'alertdialog',
  closeOnEscape = true,
  showCloseButton = true,
  children,
}: Omit<ModalProps, 'open'>) {
  const titleId = useId();
  const descriptionId = useId();
  const box = useRef<HTMLDivElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const pressBegan = useRef<EventTarget | null>(null);
  const wasPressed = useRef(false);
  useModalFocusTrap(box, { onClose, closeOnEscape });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another title means other content
  useEffect(() => {
    runAfterTwoFrames(() => scrollElementToTop(body.current));
  }, [title]);

  // Before the next frame: a refused save may be leading to a field further down.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another part is other content
  useEffect(() => {
    wasPressed.current = false;
    scrollElementToTop(body.current);
  }, [part]);

  /**
   * The second half of a double click on "Salvar" would fall on "Cancelar" in the question that the first one opened,
   * and that of one on "Continuar" would save a form whose next part nobody has seen.
   */
  function dropHalfClick(event: MouseEvent) {
    if (event.detail === 1) wasPressed.current = true;
    if (wasPressed.current || event.detail === 0) return;
    event.preventDefault();
    event.stopPropagation();
  }

  function clickOutside({ target, currentTarget }: { target: EventTarget; currentTarget: EventTarget }) {
    // Selecting text and letting go outside the box also clicks the overlay: that must not discard a form.
    const isOutside = target === currentTarget && pressBegan.current === currentTarget;
    if (isOutside && closeOnOutsideClick) onClose?.();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard has Escape and the close button
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard has Escape and the close button
    <div
      className="erp-overlay"
      onPointerDown={(event: PointerEvent) => {
        pressBegan.current = event.target;
      }}
      onMouseDownCapture={dropHalfClick}
      onClickCapture={dropHalfClick}
      onClick={clickOutside}
    >
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles it can have support aria-modal */}
      <div
        ref={box}
        className={joinClassNames(
          'erp-modal',
          `erp-modal--${size}`,
          Boolean(aside) && 'erp-modal--with-aside',
        )}
        role={role}
        aria-modal="true"
        aria-labelledby={titleId}
        aria-describedby={description ? descriptionId : undefined}
        tabIndex={-1}
      >
        <div className="erp-modal__header">
          <div>
            <h2 id={titleId}>{title}</h2>
            {description && <p id={descriptionId}>{description}</p>}
          </div>
          {showCloseButton && (
            <IconButton
              icon={<X className="icon icon--20" />}
              label="Fechar diálogo"
              onClick={() => onClose?.()}
            />
          )}
        </div>
        {toolbar && <div className="erp-modal__toolbar">{toolbar}</div>}
        {/* Outside a section, the heads within it would count as the page's own. */}
        <section className="erp-modal__body">
          <div ref={body} className="erp-modal__body--scroll">
            {children}
          </div>
        </section>
        {aside && <aside className="erp-modal__aside">{aside}</aside>}
        {footer && <div className="erp-modal__footer">{footer}</div>}
      </div>
    </div>
  );
}
