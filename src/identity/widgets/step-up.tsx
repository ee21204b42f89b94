import { createContext, type ReactNode, useCallback, useContext, useEffect, useRef, useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import { authService } from '@/container/index.ts';
import { randomId } from '@/lib/ids.ts';
import { StepUpDialog } from './step-up-dialog.tsx';
import { useSharedSession } from './use-shared-session.ts';

/** Asks for the password before a critical action; the action goes on only when the answer is true. */
export type RequireStepUp = (reason: string) => Promise<boolean>;

interface StepUpRequest {
  id: string;
  reason: string;
  answer: (isConfirmed: boolean) => void;
}

const StepUpContext = createContext<RequireStepUp | null>(null);

export function StepUpAuthProvider({ children }: { children: ReactNode }) {
  useSharedSession();
  const currentUserId = useAppField('currentUserId');
  const pending = useRef<StepUpRequest | null>(null);
  const [shown, setShown] = useState<StepUpRequest | null>(null);

  const requireStepUp = useCallback<RequireStepUp>(async (reason) => {
    if (authService.isReauthElevated()) return true;
    // One question at a time; for the caller a refusal is the same as a cancelled one.
    if (pending.current) return false;
    return new Promise((answer) => {
      pending.current = { id: randomId(), reason, answer };
      setShown(pending.current);
    });
  }, []);

  /** A check that ends after its dialog was closed must not answer the next question. */
  const settle = useCallback((request: StepUpRequest | null, isConfirmed: boolean) => {
    if (!request || pending.current !== request) return;
    pending.current = null;
    setShown(null);
    request.answer(isConfirmed);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the question was for the person who has left
  useEffect(() => () => settle(pending.current, false), [currentUserId, settle]);

  return (
    <StepUpContext value={requireStepUp}>
      {children}
      {shown && (
        <StepUpDialog
          key={shown.id}
          reason={shown.reason}
          onAnswer={(isConfirmed) => settle(shown, isConfirmed)}
        />
      )}
    </StepUpContext>
  );
}

export function useStepUp(): RequireStepUp {
  const requireStepUp = useContext(StepUpContext);
  if (!requireStepUp) throw new Error('useStepUp deve ser usado dentro de StepUpAuthProvider.');
  return requireStepUp;
}
