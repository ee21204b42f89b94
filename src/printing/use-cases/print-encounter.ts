/*
 * Prints a single visit, or shares it as a PDF from the native shell. The caller brings the visit
 * as it stands on the screen; attachments are prepared first, then the database adds the present
 * debt, the animals' names, the veterinarian and whether the number is confirmed. The completed
 * input becomes HTML, which goes to the printer or the share sheet. In print mode the window
 * carries progress and failures.
 */
import { isNativePlatform } from '@/platform/native/bridge.ts';
import {
  NO_WINDOW_MESSAGE,
  printHtmlDocument,
  sharePdfFromHtml,
  showPrintPreparing,
} from '@/platform/printing.ts';
import { buildEncounterPrintFileName } from '../model/document-names.ts';
import { resolvePrintDocumentType } from '../model/document-types.ts';
import { buildEncounterPrintHtml } from '../model/encounter-document/encounter-page.ts';
import type { EncounterPrintInput } from '../model/encounter-document/encounter-print-input.ts';
import type { AttachmentPrepareProgress, PreparedAttachment } from '../model/prepared-attachment.ts';
import type { AttachmentPreparation } from './attachments/prepare-attachments.ts';
import type { CurrentDebts } from './current-debts.ts';
import type { PrintRecords } from './print-records.ts';
import { requirePrintWindow, showFailure } from './print-window.ts';

/** Nobody sees more on paper. */
export const PRINTED_PICTURE_PX = 2000;

export type EncounterPrintMode = 'print' | 'share-pdf';

export interface EncounterPrintingDependencies {
  attachments: AttachmentPreparation;
  records: PrintRecords;
  debts: CurrentDebts;
}

export class EncounterPrinting {
  private readonly deps: EncounterPrintingDependencies;

  constructor(deps: EncounterPrintingDependencies) {
    this.deps = deps;
  }

  /** Completes when the document has been handed over. The caller may bring the window it opened at the click. */
  async orchestrateEncounterPrint(
    input: EncounterPrintInput,
    openedWindow: Window | null = null,
    mode: EncounterPrintMode = 'print',
  ): Promise<void> {
    // Refused before a window is opened, as sharing would have no use for one.
    if (mode === 'share-pdf' && !isNativePlatform()) throw new Error(NO_WINDOW_MESSAGE);
    // Outside the try: when no window can be had there is none to show the failure in, and the
    // error keeps its plain message.
    const printWindow = mode === 'share-pdf' ? null : (openedWindow ?? requirePrintWindow());
    try {
      const preparedAttachments = await this.prepareAttachments(input, printWindow);
      // The records are read after the attachments, so a payment stored during that wait still
      // counts on the paper.
      const completed = { ...(await this.complete(input)), preparedAttachments };
      if (printWindow?.closed) return;
      const html = buildEncounterPrintHtml(completed);
      const { encounter } = input;
      const type = resolvePrintDocumentType(encounter, input.type);
      const fileName = buildEncounterPrintFileName(encounter, type);
      if (mode === 'share-pdf') await sharePdfFromHtml({ html, fileName });
      else await printHtmlDocument({ html, fileName, documentTitle: fileName, printWindow });
    } catch (error) {
      // Without a window nothing is shown, and the reason reaches the user only through the thrown
      // error.
      const detail = showFailure(printWindow, 'o atendimento', error);
      throw new Error(`print_encounter_failed:${detail}`, { cause: error });
    }
  }

  private async prepareAttachments(
    { encounter }: EncounterPrintInput,
    printWindow: Window | null,
  ): Promise<PreparedAttachment[]> {
    // Does nothing without a window, so the callers below need no check of their own.
    const show = (message: string) => printWindow && showPrintPreparing(printWindow, message);
    if (encounter.attachments.length > 0) {
      show('Carregando itens e anexos do atendimento para impressão.');
    }
    return this.deps.attachments.prepareAttachmentsForPrint(encounter.attachments, {
      longestSidePx: PRINTED_PICTURE_PX,
      isGivenUp: () => printWindow?.closed ?? false,
      onProgress: (progress) => show(describeProgress(progress)),
    });
  }

  private async complete(input: EncounterPrintInput): Promise<EncounterPrintInput> {
    const { encounter, printedBy } = input;
    const { records, debts } = this.deps;
    const [isConfirmed, current, otherVet] = await Promise.all([
      records.isEncounterNumberConfirmed(encounter.id),
      debts.withCurrentDebt(encounter),
      records.findOtherVet(encounter, printedBy),
    ]);
    // Works on the visit that came back with its debt. Starting from the original one would lose
    // that debt.
    const named = await records.withPresentNames(current);
    // The input is spread first, so what was just read replaces what the caller brought; the other
    // fields, such as the type, stay the caller's.
    return { ...input, encounter: named, numberIsProvisional: !isConfirmed, otherVet };
  }
}

/**
 * For the second of three files named x this gives "(2/3) — x."; an empty file name drops the dash
 * with it.
 */
function describeProgress({ completed, total, fileName }: AttachmentPrepareProgress): string {
  return `Preparando anexos para impressão (${completed}/${total})${fileName && ` — ${fileName}`}.`;
}
