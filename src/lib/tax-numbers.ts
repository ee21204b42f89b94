export function onlyDigits(text: string): string {
  return text.replace(/\D/g, '');
}

const CNPJ = /^[\dA-Z]{12}\d\d$/;

/** What counts of a CPF or CNPJ. Those of companies founded since July 2026 have letters: "12.ABC.345/01DE-35". */
export function taxNumberOf(text: string): string {
  const number = text.toUpperCase().replace(/^CPF(?=[ :]|\d{11}$)|[^\dA-Z]/g, '');
  return CNPJ.test(number) ? number : onlyDigits(text);
}

export function isValidCpf(text: string): boolean {
  const cpf = onlyDigits(text);
  if (cpf.length !== 11 || allEqual(cpf)) return false;
  return [9, 10].every((length) => {
    const remainder = (weightedSum(cpf.slice(0, length), (index) => length + 1 - index) * 10) % 11;
    return (remainder === 10 ? 0 : remainder) === Number(cpf[length]);
  });
}

export function isValidCnpj(text: string): boolean {
  const cnpj = taxNumberOf(text);
  if (cnpj.length !== 14 || allEqual(cnpj)) return false;
  return [12, 13].every((length) => {
    const remainder = weightedSum(cnpj.slice(0, length), (index) => ((length - 1 - index) % 8) + 2) % 11;
    return (remainder < 2 ? 0 : 11 - remainder) === Number(cnpj[length]);
  });
}

function allEqual(digits: string): boolean {
  return /^(\d)\1*$/.test(digits);
}

/** A letter counts by its place in the code table, from 17 for "A". */
function weightedSum(characters: string, weightAt: (index: number) => number): number {
  return [...characters].reduce(
    (sum, _, index) => sum + (characters.charCodeAt(index) - 48) * weightAt(index),
    0,
  );
}
