/*
 * Keeps the settings and the certificate as two values under fixed keys of one key-value table.
 * Saving replaces the whole value. Reading accepts plain objects alone, and settings are
 * normalised on the way out.
 */
import type { FiscalCertificate, FiscalConfig } from '@/finance/model/fiscal.ts';
import { normalizeFiscalConfig } from '@/finance/model/fiscal-config.ts';
import { isPlainObject } from '@/lib/values.ts';
import { asWritten } from '../mappers.ts';
import { KeyValueRepository } from './key-value-repository.ts';

/** The fiscal settings of this device and what is known of its certificate. */
export class FiscalConfigRepository {
  private readonly values = new KeyValueRepository('fiscalConfigs');

  async getConfig(): Promise<FiscalConfig | null> {
    // A key without a row gives null, which is no plain object: nothing saved and a value of
    // another shape both end as null.
    const stored = await this.values.get('config');
    return isPlainObject(stored) ? normalizeFiscalConfig(stored) : null;
  }

  async saveConfig(config: FiscalConfig): Promise<void> {
    await this.values.put('config', config);
  }

  async getCertificate(): Promise<FiscalCertificate | null> {
    const stored = await this.values.get('certificate');
    return isPlainObject(stored) ? asWritten(stored) : null;
  }

  async saveCertificate(certificate: FiscalCertificate): Promise<void> {
    await this.values.put('certificate', certificate);
  }

  async clearCertificate(): Promise<void> {
    // Takes the row away, so `getCertificate` gives null afterwards; the settings have their own
    // key and stay.
    await this.values.remove('certificate');
  }
}
