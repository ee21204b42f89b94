import type { FiscalConfig } from './fiscal.ts';

type Withheld = 'Iss' | 'Ir' | 'Csll' | 'Cofins' | 'Pis' | 'Inss';

type NfseTaxRates = Pick<FiscalConfig, `retencao${Withheld}` | `aliquota${Withheld}`>;

export interface NfseTaxInput extends NfseTaxRates {
  baseAmount: number;
}

/**
 * Taxes as the municipal systems count them: down at half a cent that binary numbers miss by a hair, where
 * `roundMoney` goes up. A cent of difference, and the note is rejected.
 */
export function calculateNfseTaxes(input: NfseTaxInput) {
  const { baseAmount } = input;
  const portion = (rate: number) => roundTax((baseAmount * rate) / 100);
  const withheld = (isWithheld: boolean, rate: number) => (isWithheld ? portion(rate) : 0);
  const taxes = {
    valorIssRetido: withheld(input.retencaoIss, input.aliquotaIss),
    valorIr: withheld(input.retencaoIr, input.aliquotaIr),
    valorCsll: withheld(input.retencaoCsll, input.aliquotaCsll),
    valorCofins: withheld(input.retencaoCofins, input.aliquotaCofins),
    valorPis: withheld(input.retencaoPis, input.aliquotaPis),
    valorInss: withheld(input.retencaoInss, input.aliquotaInss),
  };
  const total = roundTax(Object.values(taxes).reduce((sum, tax) => sum + tax, 0));
  return { ...taxes, valorIss: portion(input.aliquotaIss), valorLiquido: roundTax(baseAmount - total) };
}

function roundTax(amount: number): number {
  return Math.floor(amount * 100 + 0.5) / 100;
}
