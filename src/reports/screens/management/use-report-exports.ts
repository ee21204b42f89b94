/*
 * Exports the loaded report as a spreadsheet or a printable document. Both ways reload the company
 * profile first, build the content from the report, and run inside a guarded attempt that carries
 * its own failure message. Printing also has to open its window before that work and close it
 * again if the work fails. Without a report, both do nothing.
 */
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { companyProfileStore } from '@/container/index.ts';
import { shareOrDownloadFile } from '@/platform/files.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import {
  closeWindowQuietly,
  openPrintWindow,
  printHtmlDocument,
  showPrintPreparing,
} from '@/platform/printing.ts';
import { billingCsvFileName, buildBillingCsv } from '@/reports/model/billing-csv.ts';
import { buildBillingPrintHtml, titleBillingDocument } from '@/reports/model/billing-document.ts';
import type { ManagementReport } from '@/reports/model/report.ts';

const PRINT_WINDOW = 'width=900,height=720,scrollbars=yes';

/** What goes to the accountant: the whole report as it was loaded, with its own period. */
export function useReportExports(report: ManagementReport | undefined) {
  async function exportSpreadsheet() {
    if (!report) return;
    await attempt(async () => {
      const company = await companyProfileStore.reloadCompanyProfile();
      await shareOrDownloadFile({
        content: buildBillingCsv(report, company),
        fileName: billingCsvFileName(report.period),
        mimeType: 'text/csv;charset=utf-8',
        title: 'Relatório de Faturamento',
        text: 'Relatório de Faturamento (planilha CSV)',
      });
      return {};
    }, 'Não foi possível gerar a planilha agora. Tente novamente.');
  }

  // Order matters: the window opens within the click, then shows a waiting text, and the profile
  // is loaded after that.
  async function print() {
    if (!report) return;
    // Before anything is awaited, or the browser blocks it.
    const printWindow = openPrintWindow(PRINT_WINDOW);
    // On the native platform a missing window is no obstacle, and printing goes on without one. In
    // a browser it means the popup was blocked, so the user is told and nothing is built.
    if (!printWindow && !isNativePlatform())
      return showRefusal('Popup bloqueado. Permita popups para imprimir.');
    const isPrinted = await attempt(async () => {
      if (printWindow) showPrintPreparing(printWindow, 'O relatório está sendo montado.');
      const company = await companyProfileStore.reloadCompanyProfile();
      const fileName = titleBillingDocument(report.period);
      await printHtmlDocument({ html: buildBillingPrintHtml(report, company), fileName, printWindow });
      return {};
    }, 'Não foi possível gerar o PDF agora. Tente novamente.');
    // The callback returns an object, so a finished attempt is truthy. Otherwise the window would
    // stay open on its waiting text.
    if (!isPrinted) closeWindowQuietly(printWindow);
  }

  return { exportSpreadsheet, print };
}
