import { foldSearchText } from '@/lib/search-text.ts';

/** Says only of what sort a medicine is: "Cloreto de potássio" has another dose than "Cloreto de sódio". */
const SORT = /^(?:\S+[ae]to de|acido|soro|vitamina)\s+/;

/**
 * Substances are registered in English, as the literature has them, and written in Portuguese: "Flunixina" is flunixin,
 * and "Fenilbutazona" phenylbutazone.
 */
function soundOf(foldedText: string): string {
  return (
    foldedText
      .replaceAll('ph', 'f')
      .replaceAll('th', 't')
      .replaceAll('y', 'i')
      // "Vitamina K" is no vitamin C.
      .replace(/k(?=[a-z])/g, 'c')
      .replace(/([a-z])\1/g, '$1')
  );
}

/** Whether what somebody wrote means the thing of these names: "Flunixina" is still "Flunixina 50 mg/mL". */
export function isCalled(written: string, names: readonly string[]): boolean {
  const text = foldSearchText(written);
  const [ownWord = ''] = text.replace(SORT, '').split(/\s+/);
  const stem = soundOf(ownWord).replace(/(?<=.{5})[aeo]$/, '');
  const called = soundOf(foldSearchText(names.join('\n')));
  // The E of "Vitamina E" is in "Banamine", too.
  const isLetter = stem.length < 3 && !text.startsWith(ownWord);
  return isLetter ? called.split(/\s+/).includes(stem) : called.includes(stem);
}
