import { isValidCpf, onlyDigits, taxNumberOf } from './tax-numbers.ts';

/** Lays the digits of a text into a pattern of zeros; a separator appears once a digit follows it. */
function layOutDigits(text: string, pattern: string): string {
  return layOut(onlyDigits(text), pattern);
}

function layOut(digits: string, pattern: string): string {
  let laidOut = '';
  let used = 0;
  for (const place of pattern) {
    if (used === digits.length) break;
    laidOut += place === '0' ? digits.charAt(used++) : place;
  }
  return laidOut;
}

/**
 * Of a person (PF) or a company (PJ). A twelfth digit is a company's, whatever was chosen: cut off, nobody has it. And many a
 * farm that was entered as a company has its owner's CPF: as half a CNPJ, it is nobody's number.
 */
export function formatDocument(text: string, type: 'PF' | 'PJ' = 'PF'): string {
  const isOfCompany = (type === 'PJ' && !isValidCpf(text)) || taxNumberOf(text).length > 11;
  if (!isOfCompany) return layOutDigits(text, '000.000.000-00');
  const characters = text.toUpperCase().replace(/^\W*CNPJ\W|[^\dA-Z]/g, '');
  return layOut(characters.slice(0, 12) + onlyDigits(characters.slice(12)), '00.000.000/0000-00');
}

/** Of somebody in another country: "+598 99 123 456". */
export function isForeignPhone(text: string): boolean {
  return /^\D*\+(?!\s*55)/.test(text);
}

/** A phone as its client has it: digits, and the plus without which a foreign one is a stranger's in Brazil. */
export function storedPhoneOf(text: string): string {
  const digits = onlyDigits(text);
  return digits !== '' && isForeignPhone(text) ? `+${digits}` : digits;
}

/** For a phone as it is typed. Contacts begin with Brazil's code: cut off after eleven digits, "+55 31 ..." is somebody else's number. */
export function maskPhoneInput(text: string): string {
  // So is a "+5" that may still become Brazil's code.
  if (isForeignPhone(text)) return text;
  const digits = onlyDigits(text);
  // Without a plus only before a whole number: 55 is also an area, and "(55)" the beginning of a phone there.
  // Where it was typed, it looks like that area until the twelfth digit; but no mobile there begins with 1 to 8.
  // Before it may stand "Tel.:", or the mark without any width that comes along with a number copied from a contact.
  const hasCountryCode =
    /^\D*\+\s*55/.test(text) || (digits.length > 11 && /^[^\d(]*(55|\(55\d\d\)|\(55\) [1-8])/.test(text));
  // The 0 of "034 99123-4567" is dialled, not part of the number, and took its last digit's place. "0800" keeps its own.
  const national = (hasCountryCode ? digits.slice(2) : digits).replace(/^0(?=[1-9]{2})/, '');
  if (/^0[358]00/.test(national)) return layOutDigits(national, '0000 000 0000');
  // Of two numbers in one field, the first stays: a landline, which has no eleventh digit, became somebody else's mobile.
  // After a 55 it may still turn out to be Brazil's code.
  const isLandline = /^(?!55)\d\d[2-5]/.test(national);
  return layOutDigits(national, national.length > 10 && !isLandline ? '(00) 00000-0000' : '(00) 0000-0000');
}

/** Of a phone that was noted: without its area, "3821-4410" is no (38) 2144-10. */
export function formatPhone(text: string): string {
  const { length } = onlyDigits(text);
  if (length === 8 || length === 9) return layOutDigits(text, length === 8 ? '0000-0000' : '00000-0000');
  return maskPhoneInput(text);
}

export function formatCep(text: string): string {
  return layOutDigits(text, '00000-000');
}

/** For a date as it is typed: dd/mm/yyyy. Whoever types "5/3/" means the fifth of March. */
export function maskDateInput(text: string): string {
  return layOutDigits(text.replace(/(?<=^|\/)(?=\d[/.-]$)/, '0'), '00/00/0000');
}

/** For a time as it is typed: hh:mm. "830" and "8:30" are both 08:30. */
export function maskTimeInput(text: string): string {
  return layOutDigits(text.replace(/^\s*(?=[3-9]|\d:)/, '0'), '00:00');
}

/** For a percentage as it is typed. */
export function maskDecimalInput(text: string): string {
  return text.replace(/[^\d.,]/g, '');
}

/** Printed in groups, searched for in one piece. */
export function maskMicrochipInput(text: string): string {
  return text.replace(/\s/g, '');
}
