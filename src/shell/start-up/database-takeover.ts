import { reloadApp } from '@/app/reload.ts';
import { onDatabaseTakeover } from '@/container/index.ts';
import { emitToast } from '@/ui/index.ts';
import { reloadOnceNothingIsLost } from '../worker-registration/page-use.ts';

const MESSAGES = {
  upgraded: 'O sistema foi atualizado em outra janela. Recarregue esta página para continuar salvando.',
  deleted: 'Os dados deste aparelho foram apagados em outra janela. Recarregue esta página.',
} as const;

/** From then on this page can store nothing. What is being typed stays readable until the user leaves it. */
export function followDatabaseTakeover(): void {
  onDatabaseTakeover((takeover) => {
    // An installed application has no button of the browser's for that.
    const reload = { onUndo: reloadApp, undoLabel: 'Recarregar' };
    emitToast({ message: MESSAGES[takeover], tone: 'warning', ...reload });
    reloadOnceNothingIsLost();
  });
}
