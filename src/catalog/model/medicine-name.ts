import { findsWords, foldSearchText } from '@/lib/search-text.ts';

/** Says only of what sort a medicine is: "Cloreto de potássio" has another dose than "Cloreto de sódio". */
const SORT = /^(?:\S+[ae]to de|acido|soro|vitamina)\s+/;

/** Whether what somebody wrote means the thing of these names: "Flunixina" is still "Flunixina 50 mg/mL". */
export function isCalled(written: string, names: readonly string[]): boolean {
  const [ownWord = ''] = foldSearchText(written).replace(SORT, '').split(/\s+/);
  return findsWords(ownWord)(foldSearchText(names.join('\n')));
}
