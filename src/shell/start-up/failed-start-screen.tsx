/*
 * Renders an error page that explains a failed start with the text in healthError and offers a
 * reload as the way to try again.
 */
import { useAppField } from '@/app/app-state.tsx';
import { EntrancePage } from '@/app/entrance-page.tsx';
import { reloadApp } from '@/app/reload.ts';
import { Button, ErrorState } from '@/ui/index.ts';

export function FailedStartScreen() {
  // An empty healthError gives way to the fixed sentence below.
  const healthError = useAppField('healthError');
  return (
    <EntrancePage>
      <ErrorState
        title="Falha ao inicializar o sistema"
        description={healthError || 'O bootstrap não conseguiu concluir.'}
      />
      <p className="erp-failed-start">
        Revise a configuração local, o estado da base offline e tente novamente.
      </p>
      <Button tone="primary" size="lg" fullWidth onClick={reloadApp}>
        Tentar novamente
      </Button>
    </EntrancePage>
  );
}
