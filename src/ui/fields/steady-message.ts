import { useEffect, useState } from 'react';

let isPressed = false;
const waiting = new Set<() => void>();

if (typeof document !== 'undefined') {
  document.addEventListener('mousedown', () => setPressed(true), true);
  // The click follows at once, and goes to whatever lies there by then. A press that was dragged away has none.
  document.addEventListener('mouseup', () => setTimeout(() => setPressed(false)), true);
  document.addEventListener('click', () => setPressed(false), true);
  document.addEventListener('dragend', () => setPressed(false), true);
  // Its menu keeps the release to itself: after "Colar", no field said anything until the next click.
  document.addEventListener('contextmenu', () => setPressed(false), true);
}

function setPressed(pressed: boolean): void {
  isPressed = pressed;
  if (pressed) return;
  for (const show of waiting) show();
  waiting.clear();
}

/**
 * A field's message, which changes only after a click that is under way. Whoever leaves the field for the button below
 * would otherwise press where the button was before the message moved it, and nothing would happen.
 */
export function useSteadyMessage<Message>(message: Message): Message {
  const [shown, setShown] = useState(message);
  useEffect(() => {
    const show = () => setShown(message);
    if (!isPressed) return show();
    waiting.add(show);
    return () => void waiting.delete(show);
  }, [message]);
  return isPressed ? shown : message;
}
