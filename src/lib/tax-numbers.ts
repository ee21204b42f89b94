export function onlyDigits(text: string): string {
  return text.replace(/\D/g, '');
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
  const cnpj = onlyDigits(text);
  if (cnpj.length !== 14 || allEqual(cnpj)) return false;
  return [12, 13].every((length) => {
    const remainder = weightedSum(cnpj.slice(0, length), (index) => ((length - 1 - index) % 8) + 2) % 11;
    return (remainder < 2 ? 0 : 11 - remainder) === Number(cnpj[length]);
  });
}

function allEqual(digits: string): boolean {
  return /^(\d)\1*$/.test(digits);
}

function weightedSum(digits: string, weightAt: (index: number) => number): number {
  return [...digits].reduce((sum, digit, index) => sum + Number(digit) * weightAt(index), 0);
}
