import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { closeWindowQuietly, printHtmlDocument } from '@/platform/printing.ts';
import type { Stores } from '@/store/types.ts';
import { buildChargeReceiptHtml, type ResponsibleVeterinarian } from '../model/charge-receipt.ts';
import { nameCharge, type ReceivableDetail } from '../model/receivable-detail.ts';

export interface ReceiptRequest {
  detail: ReceivableDetail;
  issuer: UserSnapshot | null;
  /** What the client paid above the charge, where the receipt is to say it. */
  creditAmount: number;
  /** Opened while the click was still being handled; none inside the native shell. */
  printWindow: Window | null;
}

export interface ChargeReceiptDependencies {
  stores: Pick<Stores, 'encounters' | 'users'>;
  reloadCompanyProfile: () => Promise<CompanyProfile>;
}

export class ChargeReceipts {
  private readonly deps: ChargeReceiptDependencies;

  constructor(deps: ChargeReceiptDependencies) {
    this.deps = deps;
  }

  async print({ detail, issuer, creditAmount, printWindow }: ReceiptRequest): Promise<void> {
    try {
      const receipt = {
        detail,
        creditAmount,
        issuerName: issuer?.fullName ?? '',
        company: await this.deps.reloadCompanyProfile(),
        veterinarian: await this.findVeterinarian(detail).catch(() => null),
      };
      const fileName = `Recibo ${nameCharge(detail)}`;
      await printHtmlDocument({ html: buildChargeReceiptHtml(receipt), fileName, printWindow });
    } catch (error) {
      closeWindowQuietly(printWindow);
      throw error;
    }
  }

  /** Of a batch no single one is responsible. */
  private async findVeterinarian({ charge }: ReceivableDetail): Promise<ResponsibleVeterinarian | null> {
    if (charge.batchCloseId || !charge.encounterId) return null;
    const visit = await this.deps.stores.encounters.getById(charge.encounterId);
    const user = visit && (await this.deps.stores.users.getById(visit.responsibleUserId.trim()));
    return user?.isActive && isNonBlankText(user.crmv) ? user : null;
  }
}
