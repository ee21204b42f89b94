import { type ReactNode, useEffect, useRef } from 'react';
import { Button } from '@/ui/index.ts';

export function SubmitButton({ isBusy, children }: { isBusy: boolean; children: ReactNode }) {
  const button = useRef<HTMLButtonElement>(null);

  // Busy, it is disabled and loses the focus: after a refusal the keyboard would have to start from the top.
  useEffect(() => {
    if (!isBusy) return;
    return () => {
      if (document.activeElement === document.body) button.current?.focus();
    };
  }, [isBusy]);

  return (
    <Button ref={button} type="submit" tone="primary" size="lg" loading={isBusy}>
      {children}
    </Button>
  );
}
