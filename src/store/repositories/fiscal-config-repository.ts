import type { FiscalCertificate, FiscalConfig } from '@/finance/model/fiscal.ts';
import { isPlainObject } from '@/lib/values.ts';
import { asWritten } from '../mappers.ts';
import { KeyValueRepository } from './key-value-repository.ts';

/** The fiscal settings of this device and what is known of its certificate. */
export class FiscalConfigRepository {
  private readonly values = new KeyValueRepository('fiscalConfigs');

  async getConfig(): Promise<FiscalConfig | null> {
    return wholeOrNull<FiscalConfig>(await this.values.get('config'));
  }

  async saveConfig(config: FiscalConfig): Promise<void> {
    await this.values.put('config', config);
  }

  async getCertificate(): Promise<FiscalCertificate | null> {
    return wholeOrNull<FiscalCertificate>(await this.values.get('certificate'));
  }

  async saveCertificate(certificate: FiscalCertificate): Promise<void> {
    await this.values.put('certificate', certificate);
  }

  async clearCertificate(): Promise<void> {
    await this.values.remove('certificate');
  }
}

/** Only this repository writes these values, and each whole. */
function wholeOrNull<Value>(value: unknown): Value | null {
  return isPlainObject(value) ? asWritten(value) : null;
}
