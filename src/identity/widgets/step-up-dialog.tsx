/*
 * Asks for the password again and reports true once it is confirmed, or false when the dialog is
 * closed. A wrong password or a failed check keeps the dialog open with a message, so `onAnswer`
 * hears nothing until one of the two happens.
 */
import { useRef, useState } from 'react';
import { authService } from '@/container/index.ts';
import { DialogForm, Input } from '@/ui/index.ts';

/** This device goes on with the password of its last sign-in, which whoever reset it elsewhere may have forgotten. */
const RETRY = 'Tente novamente. Se você a trocou em outro aparelho, saia e entre com a nova.';

export interface StepUpDialogProps {
  /** What the password is asked for: "estornar pagamento". */
  reason: string;
  onAnswer: (isConfirmed: boolean) => void;
}

export function StepUpDialog({ reason, onAnswer }: StepUpDialogProps) {
  const [password, setPassword] = useState('');
  const [error, setError] = useState('');
  const [isChecking, setIsChecking] = useState(false);
  const field = useRef<HTMLInputElement>(null);

  async function confirm() {
    // An empty field is answered here, without spending an attempt on the service.
    if (!password) {
      setError('Informe sua senha para confirmar.');
      return;
    }
    setIsChecking(true);
    setError('');
    try {
      const answer = await authService.confirmIdentity(password);
      if (answer.ok) {
        onAnswer(true);
        return;
      }
      // The hint to try again is added only while another attempt is allowed. The field is emptied
      // after a refusal, but keeps its text when the check itself failed.
      setError(answer.canRetry ? `${answer.message} ${RETRY}` : answer.message);
      setPassword('');
    } catch {
      setError('Não foi possível validar a senha. Tente novamente.');
    }
    // Reached only without a confirmation, since success returns earlier.
    setIsChecking(false);
    field.current?.focus();
  }

  return (
    <DialogForm
      open
      size="sm"
      title="Confirmar identidade"
      description={`Esta ação exige confirmar sua senha: ${reason}.`}
      saveLabel={isChecking ? 'Validando…' : 'Confirmar'}
      saving={isChecking}
      onSave={confirm}
      onClose={() => onAnswer(false)}
    >
      <Input
        ref={field}
        className="c12"
        type="password"
        label="Senha"
        autoComplete="current-password"
        value={password}
        error={error}
        onChange={(event) => setPassword(event.target.value)}
      />
    </DialogForm>
  );
}
