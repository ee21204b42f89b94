/*
 * Takes a purchase order out of the app, either as a printed document or as a supplier message
 * that is copied, opened in WhatsApp or given to the share sheet. Each action asks for the company
 * profile again before it builds its text. The three message actions share one text builder, and
 * the two that depend on an outside app fall back to the clipboard. A result with done false means
 * that the fallback copy worked; if that copy fails too, the action ends in a refusal.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { failureMessage } from '@/lib/failures.ts';
import { refuse } from '@/lib/refusal.ts';
import { openExternalUrl } from '@/platform/external-links.ts';
import { copyTextToClipboard } from '@/platform/files.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import {
  NO_WINDOW_MESSAGE,
  openPrintWindow,
  printHtmlDocument,
  showPrintFailure,
  showPrintPreparing,
} from '@/platform/printing.ts';
import { shareText } from '@/platform/share-sheet.ts';
import type { PurchaseOrder } from '../model/order.ts';
import { buildPurchaseOrderPrintHtml } from '../model/order-document.ts';
import { buildPurchaseOrderDocumentName, type DocumentActionResult } from '../model/order-texts.ts';
import { buildSupplierMessage, type SupplierMessageMode } from '../model/supplier-message.ts';

/** Takes an order out of the system: to paper and to the supplier. */
export class PurchaseOrderDocumentService {
  private readonly reloadCompanyProfile: () => Promise<CompanyProfile>;

  constructor(reloadCompanyProfile: () => Promise<CompanyProfile>) {
    this.reloadCompanyProfile = reloadCompanyProfile;
  }

  async print(order: PurchaseOrder): Promise<DocumentActionResult> {
    // Before anything is read: browsers block a window that opens long after the click.
    const printWindow = openPrintWindow();
    // A missing window stops only the browser. On a native platform printing goes on without one,
    // and the closing message differs accordingly.
    if (!printWindow && !isNativePlatform()) refuse(NO_WINDOW_MESSAGE);
    if (printWindow) showPrintPreparing(printWindow, 'Preparando pedido de compra para impressão.');
    try {
      // The profile is loaded inside the try, so that a failed load is also reported in the window
      // already open, which would otherwise stay on the preparing text.
      const html = buildPurchaseOrderPrintHtml(order, await this.reloadCompanyProfile());
      const fileName = buildPurchaseOrderDocumentName(order);
      await printHtmlDocument({ html, fileName, documentTitle: fileName, printWindow });
    } catch (error) {
      const detail = failureMessage(error) || 'Erro desconhecido.';
      if (printWindow) {
        showPrintFailure(
          printWindow,
          `Não foi possível preparar o pedido de compra. Detalhe técnico: ${detail}`,
        );
      }
      // The window only informs the user. The caller still gets the original error and never a
      // done result.
      throw error;
    }
    return {
      done: true,
      message: printWindow
        ? 'Janela de impressão aberta. Use “Salvar como PDF” no diálogo do navegador para gerar o arquivo.'
        : 'Documento pronto: escolha onde abrir, salvar ou imprimir.',
    };
  }

  async copyMessage(order: PurchaseOrder, mode?: SupplierMessageMode): Promise<DocumentActionResult> {
    await copy(await this.writeMessage(order, mode));
    return { done: true, message: 'Mensagem do pedido copiada para a área de transferência.' };
  }

  async openWhatsApp(order: PurchaseOrder, mode?: SupplierMessageMode): Promise<DocumentActionResult> {
    // Encoding keeps the message in one query value: "A & B" becomes "A%20%26%20B", where a bare &
    // would end the text early.
    const message = await this.writeMessage(order, mode);
    // Without a number, WhatsApp asks whom to send it to.
    if (openExternalUrl(`https://wa.me/?text=${encodeURIComponent(message)}`)) {
      return {
        done: true,
        message:
          'WhatsApp aberto com mensagem pronta. Anexe o PDF manualmente caso o navegador não suporte compartilhamento de arquivo.',
      };
    }
    // A failed copy refuses here, so the result below is reached only with the message on the
    // clipboard.
    await copy(message);
    return {
      done: false,
      message: 'O navegador bloqueou a abertura do WhatsApp. A mensagem foi copiada para colar manualmente.',
    };
  }

  async nativeShare(order: PurchaseOrder, mode?: SupplierMessageMode): Promise<DocumentActionResult> {
    const text = await this.writeMessage(order, mode);
    // Only a falsy answer leads to the clipboard; a rejection from shareText passes straight to
    // the caller.
    if (await shareText({ title: buildPurchaseOrderDocumentName(order), text })) {
      return { done: true, message: 'Compartilhamento nativo acionado pelo navegador.' };
    }
    await copy(text);
    return {
      done: false,
      message: 'Compartilhamento nativo indisponível. A mensagem foi copiada para a área de transferência.',
    };
  }

  private async writeMessage(order: PurchaseOrder, mode?: SupplierMessageMode): Promise<string> {
    return buildSupplierMessage(order, await this.reloadCompanyProfile(), mode);
  }
}

async function copy(message: string): Promise<void> {
  // A rejected copy and one that answers false are treated alike, so callers see a single refusal.
  const isCopied = await copyTextToClipboard(message).catch(() => false);
  if (!isCopied) refuse('Clipboard indisponível neste navegador.');
}
