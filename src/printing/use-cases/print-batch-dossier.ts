/*
 * Prints one dossier for a whole batch of visits. The batch is looked up, the window is opened,
 * and only then are the visits, the charge's account and the company read and gathered into one
 * input. From that input the attachments are prepared, the page is built and handed to the
 * printer. The window travels along through all steps: it shows progress and failures, and closing
 * it ends the work without an error.
 */
import { type CompanyProfile, resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import type { BatchClose } from '@/finance/model/batch-close.ts';
import { sumCreditsFromCharge } from '@/finance/model/client-credit-rules.ts';
import { NOTHING_PAID, readSettlementTerms } from '@/finance/model/paid-before.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { printHtmlDocument, showPrintPreparing } from '@/platform/printing.ts';
import type { Stores } from '@/store/types.ts';
import {
  type BatchCloseDossierInput,
  type EncounterPrintDetail,
  NO_BATCH_TO_PRINT,
} from '../model/batch-dossier/dossier-facts.ts';
import { buildBatchCloseDossierHtml } from '../model/batch-dossier/dossier-page.ts';
import { buildBatchDossierFileName } from '../model/document-names.ts';
import type { PrintSigner } from '../model/print-signer.ts';
import type { AttachmentPreparation } from './attachments/prepare-attachments.ts';
import type { CurrentDebts } from './current-debts.ts';
import { PRINTED_PICTURE_PX } from './print-encounter.ts';
import type { PrintRecords } from './print-records.ts';
import { requirePrintWindow, showFailure } from './print-window.ts';

const DOSSIER_WINDOW_FEATURES = 'width=980,height=760,scrollbars=yes';

export interface DossierPrintRequest {
  batchCloseId: string;
  printedBy?: PrintSigner | undefined;
}

export interface BatchDossierPrintingDependencies {
  attachments: AttachmentPreparation;
  records: PrintRecords;
  debts: CurrentDebts;
  stores: Pick<Stores, 'batchCloses' | 'charges'>;
  reloadCompanyProfile: () => Promise<CompanyProfile>;
}

export class BatchDossierPrinting {
  private readonly deps: BatchDossierPrintingDependencies;

  constructor(deps: BatchDossierPrintingDependencies) {
    this.deps = deps;
  }

  /** Prints the batch that is in force, also when an earlier one is asked for. */
  async orchestrateBatchCloseDossierPrint({ batchCloseId, printedBy }: DossierPrintRequest): Promise<void> {
    const asked = await this.deps.stores.batchCloses.getById(batchCloseId);
    // Thrown while no window is open yet, so an unknown id leaves no empty one behind.
    if (!asked) throw new Error(NO_BATCH_TO_PRINT);
    // Before anything else is read: browsers block a window that opens long after the click.
    const printWindow = requirePrintWindow(DOSSIER_WINDOW_FEATURES);
    if (printWindow) {
      showPrintPreparing(
        printWindow,
        'Preparando dossiê consolidado do lote, incluindo atendimentos e anexos.',
      );
    }
    // A failure to read is shown and passed on as it is; one from printing gets the prefix
    // print_batch_close_failed below. That is why this call stands outside the try.
    const input = await this.load(asked, printedBy).catch((error: unknown) => {
      showFailure(printWindow, 'o fechamento em lote', error);
      throw error;
    });
    try {
      await this.print(input, printWindow);
    } catch (error) {
      const detail = showFailure(printWindow, 'o fechamento em lote', error);
      throw new Error(`print_batch_close_failed:${detail}`, { cause: error });
    }
  }

  private async load(asked: BatchClose, printedBy: PrintSigner | undefined): Promise<BatchCloseDossierInput> {
    const { records, debts, stores, reloadCompanyProfile } = this.deps;
    // Has to come first: the charge, the visits and the credits below are those of the batch in
    // force, not of the one asked for.
    const batchClose = await records.resolveCurrentBatchClose(asked);
    const charge = batchClose.chargeId ? await stores.charges.getById(batchClose.chargeId) : undefined;
    const [details, account, company] = await Promise.all([
      records.loadBatchEncounterDetails(batchClose, printedBy),
      charge && records.loadAccount(charge),
      reloadCompanyProfile(),
    ]);
    // Needs the account, so it waits for the reads above. The visits go in with the order of
    // details, because the result is matched back by index.
    const visits = await debts.withCurrentDebts(
      details.map(({ encounter }) => encounter),
      account ?? null,
    );
    // The index fits only before sorting, so map comes first; it also makes a new array, which
    // sort may reorder. Without an account the balance is null, NOTHING_PAID stands in for the
    // terms and the credit is 0.
    return {
      batchClose,
      printedBy,
      encounterDetails: details
        .map((detail, index) => ({ ...detail, encounter: visits[index] ?? detail.encounter }))
        .sort((a, b) => compareCodeUnits(a.encounter.encounterDate, b.encounter.encounterDate)),
      balance: account?.balance ?? null,
      company,
      kmRate: resolveCompanyKmRate(company),
      settlement: account ? readSettlementTerms(account.records) : NOTHING_PAID,
      creditGenerated: charge && account ? sumCreditsFromCharge(account.credits, charge.id) : 0,
    };
  }

  private async print(input: BatchCloseDossierInput, printWindow: Window | null): Promise<void> {
    const encounterDetails = await this.prepareAttachments(input.encounterDetails, printWindow);
    // Preparing can take long, so the window is looked at again here. Without a window the check
    // is undefined and printing goes on.
    if (printWindow?.closed) return;
    const { batchNumber, clientName } = input.batchClose;
    const fileName = buildBatchDossierFileName(batchNumber, clientName);
    const html = buildBatchCloseDossierHtml({ ...input, encounterDetails });
    await printHtmlDocument({ html, fileName, documentTitle: fileName, printWindow });
  }

  /** Those of all visits in one go: side by side they would share the line, and pass their time limits together. */
  private async prepareAttachments(
    details: readonly EncounterPrintDetail[],
    printWindow: Window | null,
  ): Promise<EncounterPrintDetail[]> {
    const attachments = details.flatMap(({ encounter }) => encounter.attachments);
    const prepared = await this.deps.attachments.prepareAttachmentsForPrint(attachments, {
      longestSidePx: PRINTED_PICTURE_PX,
      isGivenUp: () => printWindow?.closed ?? false,
    });
    // A copy, since splice takes from its front. With visits of 2, 0 and 3 attachments, the five
    // results go out as the first two, none, and the last three. This needs one result per
    // attachment, in the same order.
    const remaining = [...prepared];
    return details.map((detail) => ({
      ...detail,
      preparedAttachments: remaining.splice(0, detail.encounter.attachments.length),
    }));
  }
}
