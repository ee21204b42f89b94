/*
 * Prints the receipt of a charge. It loads the charge's detail afresh, gathers what else the
 * receipt shows, builds the HTML and passes it to the printer along with a window the caller may
 * have opened beforehand. Failures close that window and go on to the caller.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { closeWindowQuietly, printHtmlDocument } from '@/platform/printing.ts';
import { buildChargeReceiptHtml, type ResponsibleVeterinarian } from '@/printing/model/charge-receipt.ts';
import type { Stores } from '@/store/types.ts';
import { sumCreditsFromCharge } from '../model/client-credit-rules.ts';
import { nameCharge, type ReceivableDetail } from '../model/receivable-detail.ts';
import type { ReceivablesReader } from './receivables-reader.ts';

export interface ReceiptRequest {
  chargeId: string;
  issuer: UserSnapshot | null;
  /** Opened while the click was still being handled; none inside the native shell. */
  printWindow: Window | null;
}

export interface ChargeReceiptDependencies {
  receivables: Pick<ReceivablesReader, 'loadDetail'>;
  stores: Pick<Stores, 'encounters' | 'users'>;
  numbers: { isEncounterNumberConfirmed(encounterId: string): Promise<boolean> };
  reloadCompanyProfile: () => Promise<CompanyProfile>;
}

export class ChargeReceipts {
  private readonly deps: ChargeReceiptDependencies;

  constructor(deps: ChargeReceiptDependencies) {
    this.deps = deps;
  }

  async print({ chargeId, issuer, printWindow }: ReceiptRequest): Promise<void> {
    try {
      // As it is now stored: the screen may not show the payment yet that the client has just made.
      const detail = await this.deps.receivables.loadDetail(chargeId);
      if (!detail) throw new Error('Cobrança não encontrada.');
      // Only the veterinarian is optional: a failed lookup becomes null and the receipt is still
      // printed. If the number check or the company profile fails, nothing is printed.
      const receipt = {
        detail,
        isNumberConfirmed: await this.deps.numbers.isEncounterNumberConfirmed(
          detail.charge.encounterId ?? '',
        ),
        creditAmount: sumCreditsFromCharge(detail.clientCredits, chargeId),
        issuerName: issuer?.fullName ?? '',
        company: await this.deps.reloadCompanyProfile(),
        veterinarian: await this.findVeterinarian(detail).catch(() => null),
      };
      const fileName = `Recibo ${nameCharge(detail)}`;
      await printHtmlDocument({ html: buildChargeReceiptHtml(receipt), fileName, printWindow });
    } catch (error) {
      // Otherwise the window opened for the receipt would stay behind empty. The error is thrown
      // again because print gives no other sign of failure.
      closeWindowQuietly(printWindow);
      throw error;
    }
  }

  /** Of a batch no single one is responsible. */
  private async findVeterinarian({ charge }: ReceivableDetail): Promise<ResponsibleVeterinarian | null> {
    // A charge from a batch close covers several visits, and one without a visit has nobody to
    // look up. Both give null before any store is read.
    if (charge.batchCloseId || !charge.encounterId) return null;
    const visit = await this.deps.stores.encounters.getById(charge.encounterId);
    const user = visit && (await this.deps.stores.users.getById(visit.responsibleUserId.trim()));
    // Somebody who is no longer active, or has no crmv on record, is left off the receipt, even
    // though the visit names them as responsible.
    return user?.isActive && isNonBlankText(user.crmv) ? user : null;
  }
}
