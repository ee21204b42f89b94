import type { Stores, TransactionRunner } from '@/store/types.ts';
import type { FiscalConfig } from '../model/fiscal.ts';
import { type FiscalConfigForm, fiscalConfigFromForm } from '../model/fiscal-config-form.ts';

export class SaveFiscalConfigUseCase {
  private readonly fiscalConfig: Stores['fiscalConfig'];
  private readonly transaction: TransactionRunner;

  constructor(fiscalConfig: Stores['fiscalConfig'], transaction: TransactionRunner) {
    this.fiscalConfig = fiscalConfig;
    this.transaction = transaction;
  }

  execute(form: FiscalConfigForm): Promise<FiscalConfig> {
    return this.transaction.run(async () => {
      const stored = await this.fiscalConfig.getConfig();
      const config = fiscalConfigFromForm(form, stored, new Date().toISOString());
      await this.fiscalConfig.saveConfig(config);
      return config;
    });
  }
}
