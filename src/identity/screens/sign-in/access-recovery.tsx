/*
 * Shows a panel with a warning and one button that hands over to the caller's creation of a
 * master. The reason picks the wording: an orphaned database gets the recovery text, any other
 * reason the warning about a master that exists on this device alone.
 */
import type { BootstrapReason } from '@/app/app-state.tsx';
import { Button } from '@/ui/index.ts';

interface AccessRecoveryProps {
  reason: BootstrapReason;
  onCreateMaster: () => void;
}

/** The way in for a device that nobody can sign in on. */
export function AccessRecovery({ reason, onCreateMaster }: AccessRecoveryProps) {
  // Changes the second paragraph and the button label, not what a click does: both cases call the
  // same onCreateMaster.
  const isOrphaned = reason === 'orphaned_local_database';
  return (
    <section className="erp-sign-in__recovery" aria-label="Recuperação de acesso">
      <strong>Nenhum usuário local foi encontrado neste navegador.</strong>
      <p>
        Informe o e-mail cadastrado para autorizar este dispositivo. Crie um master apenas quando esta for uma
        instalação inicial real.
      </p>
      <p>
        {isOrphaned
          ? 'Esta base local possui dados operacionais, mas nenhum usuário cadastrado. Recuperar acesso administrativo preserva os dados existentes.'
          : 'O master somente local fica só neste aparelho, sem cópia no servidor e sem recuperação de senha.'}
      </p>
      <Button fullWidth onClick={() => onCreateMaster()}>
        {isOrphaned ? 'Recuperar acesso administrativo' : 'Criar usuário master somente local'}
      </Button>
    </section>
  );
}
