import { failureMessage } from '@/lib/failures.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { NO_WINDOW_MESSAGE, openPrintWindow, showPrintFailure } from '@/platform/printing.ts';

/** Null only inside the native shell, which prints without one. */
export function requirePrintWindow(features?: string): Window | null {
  const printWindow = openPrintWindow(features);
  if (!printWindow && !isNativePlatform()) throw new Error(NO_WINDOW_MESSAGE);
  return printWindow;
}

/** The window stays open with the reason, as it covers the page that started it. */
export function showFailure(printWindow: Window | null, document: string, error: unknown): string {
  const detail = failureMessage(error) || 'Erro desconhecido ao gerar impressão.';
  const message = `Não foi possível preparar ${document} para impressão. Detalhe técnico: ${detail}`;
  if (printWindow) showPrintFailure(printWindow, message);
  return detail;
}
