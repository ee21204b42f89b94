import { parseMoneyInput } from '@/lib/money-input.ts';
import { roundTo } from '@/lib/values.ts';

/** "1,1", and "22.000", as registered doses are shown. */
const NUMBER = String.raw`(\d+(?:[.,]\d+)*)`;
const DOSE_PER_KG = 'mg/kg';
const MG_PER_ML = new RegExp(String.raw`${NUMBER}\s*mg\s*/\s*m\s*l`, 'i');
/** "40 + 200 mg/mL", "200/40 mg/mL", "400 mg/80 mg/mL", "40 mg/mL e 200 mg/mL" */
const SEVERAL_SUBSTANCES = /\+|\d\s*\/\s*\d|\d\s*mg.*\d\s*mg/i;
/**
 * "20 mg/kg/dia" is shared by all doses of a day; of "1,1 a 2,2 mg/kg" nobody has chosen one, and "1/2 mg/kg" are no 2.
 */
const NO_SINGLE_DOSE =
  /kg\s*(?:\/|por|ao)\s*(?:dia|d|hora|h)\b|\d\s*(?:a|até|-|–)\s*\d|\d\s*\/\s*[\d.,]+\s*mg/i;
const ONLY_PERCENT = new RegExp(String.raw`^${NUMBER}\s*%$`);
const DURATION = new RegExp(String.raw`${NUMBER}\s*(dia|semana|mês|mes)`);
/** "1.000" is one or a thousand, by whoever typed it; "0,125" can only be an eighth. */
const UNCLEAR_NUMBER = /(?<!\d[.,]?)[1-9]\d*[.,]\d{3}(?!\d)/;
const DAYS_PER_UNIT: Readonly<Record<string, number>> = { dia: 1, semana: 7, mês: 30, mes: 30 };

/** The shortest form, as Brazilians write it: 1.1 is "1,1", 10.0 is "10". */
export function formatDecimalComma(value: number): string {
  return String(value).replace('.', ',');
}

/** The dose that a text states in the given unit: "1,1 mg/kg" is 1.1. */
export function parseDoseValue(text: string, unit: string): number | undefined {
  const parts = unit.split('/').map((part) => escapePattern(part.trim()));
  return positive(
    new RegExp(String.raw`${NUMBER}\s*${parts.join(String.raw`\s*/\s*`)}`, 'i').exec(text)?.[1],
  );
}

export function parseDoseMgPerKg(text: string): number | undefined {
  return parseDoseValue(text, DOSE_PER_KG);
}

/** "50 mg/mL" is 50; a bare percentage is weight per volume, so "10%" is 100. */
export function parseConcentrationMgPerMl(text: string): number | undefined {
  const stated = MG_PER_ML.exec(text);
  if (stated) return positive(stated[1]);
  const percentage = positive(ONLY_PERCENT.exec(text.trim())?.[1]);
  return percentage === undefined ? undefined : withoutNoise(percentage * 10);
}

/** "2 semanas" is 14; "uso contínuo" has no length. */
export function parseDurationDays(text: string): number | undefined {
  const [, amount, unit] = DURATION.exec(text.toLowerCase()) ?? [];
  if (amount === undefined || unit === undefined) return undefined;
  return withoutNoise(parseMoneyInput(amount) * (DAYS_PER_UNIT[unit] ?? 1));
}

export interface DoseVolumeSuggestion {
  milliliters: number;
  label: string;
  /** The sum behind it, for the veterinarian to check. */
  explanation: string;
}

/** None where a number can be read in two ways, or may be another substance's: a wrong guess would be a wrong dose. */
export function computeDoseVolumeMl(
  dose: string,
  concentration: string,
  weightKg: number | null | undefined,
): DoseVolumeSuggestion | undefined {
  if (UNCLEAR_NUMBER.test(dose) || UNCLEAR_NUMBER.test(concentration)) return undefined;
  if (NO_SINGLE_DOSE.test(dose) || SEVERAL_SUBSTANCES.test(concentration)) return undefined;
  const mgPerKg = parseDoseMgPerKg(dose);
  const mgPerMl = parseConcentrationMgPerMl(concentration);
  if (!weightKg || mgPerKg === undefined || mgPerMl === undefined) return undefined;
  const volume = (mgPerKg * weightKg) / mgPerMl;
  const milliliters = Number(volume.toFixed(volume < 1 ? 2 : 1));
  if (!Number.isFinite(milliliters) || milliliters <= 0) return undefined;
  const [doseText, weightText, concentrationText] = [mgPerKg, weightKg, mgPerMl].map(formatDecimalComma);
  return {
    milliliters,
    label: `${formatDecimalComma(milliliters)} mL`,
    explanation: `${doseText} mg/kg × ${weightText} kg ÷ ${concentrationText} mg/mL`,
  };
}

/** Products are shown to the veterinarian: 1.1 × 10 must read "11", not "11,000000000000002". */
function withoutNoise(product: number): number {
  return roundTo(product, 6);
}

function positive(digits: string | undefined): number | undefined {
  const value = parseMoneyInput(digits);
  return value > 0 ? value : undefined;
}

function escapePattern(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`);
}
