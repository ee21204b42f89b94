/*
 * Prints a prescription, whether just issued or issued before: it builds the HTML document and
 * hands it to the platform's printing with a window to show it in. Trouble is told to the user in
 * a toast or through attempt.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { attempt } from '@/app/outcomes.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import {
  buildPrescriptionDocument,
  type PrescriptionPrintOptions,
} from '@/encounters/workspace/model/prescription-document.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { NO_WINDOW_MESSAGE, openPrintWindow, printHtmlDocument } from '@/platform/printing.ts';
import { showToast } from '@/ui/index.ts';

interface PrintOptions extends PrescriptionPrintOptions {
  /** Opened while the click was still being handled; null when the browser blocked it. */
  printWindow?: Window | null;
}

export async function printPrescription(
  prescription: Prescription,
  company: CompanyProfile,
  { printWindow = openPrintWindow(), ...options }: PrintOptions = {},
): Promise<void> {
  // The default opens a window only when none is passed. A null from the caller stays null and
  // means that the browser blocked it, so no second try is made. The native app goes on without a
  // window.
  if (!printWindow && !isNativePlatform()) {
    showToast('Pop-up bloqueado. Permita pop-ups para imprimir a receita.', 'warning');
    return;
  }
  await attempt(async () => {
    // Built inside attempt, so a failure here is handled like one in the printing itself.
    const html = buildPrescriptionDocument(prescription, company, options);
    const fileName = `Receita ${prescription.prescriptionNumber}`;
    await printHtmlDocument({ html, fileName, printWindow });
    return {};
  }, NO_WINDOW_MESSAGE);
}
