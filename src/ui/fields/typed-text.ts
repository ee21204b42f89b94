import { startTransition, useOptimistic } from 'react';

/**
 * For text that narrows a list: each letter shows at once, by itself. The list of ten years follows, and a next letter
 * doesn't wait for it.
 */
export function useTypedText(value: string, onChange: (text: string) => void) {
  const [typed, show] = useOptimistic(value);
  return {
    value: typed,
    onChange: (text: string) =>
      startTransition(async () => {
        show(text);
        await nextPaint();
        startTransition(() => onChange(text));
      }),
  };
}

function nextPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
  });
}
