/*
 * Shows the update that `useNativeUpdate` holds and passes the user's answer back to it; the
 * component keeps no state of its own. While `isRunning` is true, the texts tell of the download
 * and both buttons are disabled. A failed installation comes back as `errorText`, shown in the
 * same dialog, with the buttons usable again for another try.
 */
import { ActionBar, Button, ErrorState, Modal } from '@/ui/index.ts';
import { useNativeUpdate } from './use-native-update.ts';

const BYTES_PER_MEGABYTE = 1_048_576;
const megabytes = new Intl.NumberFormat('pt-BR', { minimumFractionDigits: 1, maximumFractionDigits: 1 });

/** Offers the newer version of the Android application. */
export function AppUpdateDialog() {
  const { update, isRunning, percent, errorText, install, dismiss } = useNativeUpdate();
  if (!update) return null;
  const { installedVersionCode, versionName, notes, sizeBytes } = update;
  // A size of 0 means unknown and leaves the sentence without one; 5242880 bytes divided by
  // 1048576 give " (5,0 MB)".
  const size = sizeBytes > 0 ? ` (${megabytes.format(sizeBytes / BYTES_PER_MEGABYTE)} MB)` : '';

  return (
    <Modal
      open
      size="sm"
      title="Atualização disponível"
      description={
        isRunning
          ? 'Baixando a atualização. Não feche o aplicativo.'
          : `Uma versão nova do sistema está disponível${size}.`
      }
      onClose={() => {
        // Dismissing stores the version as declined and clears the update, which mustn't happen
        // under a running download.
        if (!isRunning) dismiss(update);
      }}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={isRunning} onClick={() => dismiss(update)}>
            Agora não
          </Button>
          <Button tone="primary" disabled={isRunning} onClick={() => install(update)}>
            {isRunning ? `Baixando… ${percent}%` : 'Atualizar'}
          </Button>
        </ActionBar>
      }
    >
      <p>
        Versão instalada: <strong>{installedVersionCode}</strong>
        <br />
        Versão disponível: <strong>{versionName}</strong>
      </p>
      {notes && <p>{notes}</p>}
      <p>
        {isRunning
          ? 'O download vem do site oficial. Ao terminar, o Android vai pedir sua confirmação para instalar.'
          : 'Manter o aplicativo atualizado garante que os dados sincronizem corretamente com o servidor.'}
      </p>
      {errorText && <ErrorState title={errorText} />}
    </Modal>
  );
}
