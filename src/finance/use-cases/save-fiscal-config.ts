/*
 * Lays a partial form over the stored fiscal settings and saves the result, reading and writing
 * inside one transaction run.
 */
import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { FiscalConfig } from '../model/fiscal.ts';
import {
  type FiscalConfigForm,
  fiscalConfigFromForm,
  fiscalConfigToForm,
} from '../model/fiscal-config-form.ts';

export class SaveFiscalConfigUseCase {
  private readonly fiscalConfig: Stores['fiscalConfig'];
  private readonly transaction: TransactionRunner;

  constructor(fiscalConfig: Stores['fiscalConfig'], transaction: TransactionRunner) {
    this.fiscalConfig = fiscalConfig;
    this.transaction = transaction;
  }

  /** What another window saved meanwhile stays. */
  execute(changes: Partial<FiscalConfigForm>): Promise<FiscalConfig> {
    return this.transaction.run(async () => {
      const stored = await this.fiscalConfig.getConfig();
      // The later spread wins: with a stored rate of 3 and changes of { im: '123' }, the rate
      // stays 3. A key present as undefined would still replace the stored value.
      const form = { ...fiscalConfigToForm(stored), ...changes };
      const config = fiscalConfigFromForm(form, stored, new Date().toISOString());
      await this.fiscalConfig.saveConfig(config);
      return config;
    });
  }
}
