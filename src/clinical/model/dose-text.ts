import { parseFormNumber } from '@/lib/money-input.ts';
import { foldSearchText } from '@/lib/search-text.ts';

/** "10 mL" is 10 of "ML", "1,1 mg/kg" 1.1 of "MG/KG". */
export interface Amount {
  amount: number;
  unit: string;
}

/** Each with its spellings, the catalog's own first. */
const UNITS = [
  'ml cc mililitro',
  'l lt litro',
  'ui u iu',
  'cp cpr comp comprimido',
  'cap capsula',
  'dose',
  'un und uni unid unidade',
  'fr fa frasco bolsa',
  'amp ampola',
  'ser seringa',
  'bng bisnaga',
  'cx caixa',
  'sache',
  'gota gt',
  'g gr grama',
  'mg',
  'mcg ug µg',
].map((spellings) => spellings.split(' '));

const NUMBERS = [
  ['1', 'um', 'uma'],
  ['2', 'dois', 'duas'],
  ['3', 'tres'],
  ['4', 'quatro'],
  ['1/2', 'meio', 'meia', 'metade', '½'],
  // As a phone's keyboard offers them.
  ['1/4', '¼'],
  ['3/4', '¾'],
  ['1/3', '⅓'],
  ['1/8', '⅛'],
];

/**
 * How and when a dose is given, said also before its amount, or between two: "25 mg/kg IV lento = 2 mL". Only what never
 * changes how much it is belongs here; what is said after the only amount needs no entry.
 */
const MANNERS = [
  '(/ )?(via|i ?v|e ?v|i ?m|s ?c|v ?o|oral|intravenosa|endovenosa|intramuscular|subcutanea|retal|sonda|nasogastrica)',
  '(bem |muito )?(lento|lentamente|devagar|rapido|profundo)',
  '(em )?(bolus(?!.* / (h|min))|infusao( continua)?|jejum|dose unica)|na racao',
  'se \\p{L}+ (for )?([<>]|acima de|abaixo de|maior que|menor que) [\\d.,]+( °)?( c)?',
  'dar|fazer|aplicar|so|apenas|(no )?total|agora|(pela|de|a) (manha|tarde|noite)|sos|se necessario|se dor|se febre',
  // Of fluids, before "20 mL/h".
  'taxa|manutencao|(manter|correr)( a)?',
  '(as \\d|\\d\\d) : \\d\\d( h)?',
  '/ (animal|aplicacao|dose|vez|telefone)',
  '(/ )?(sid|bid|tid|qid)|ao dia',
  '\\d+ (x|vez|vezes) (ao |/ )?(dia|d|semana)',
  '((a cada|cada|de|q|/|x|em|durante|as|e) )?\\d[\\d,/]* ((a|ou|em|-) \\d+ )?(h|hr|hora|min|minuto|d|dia|semana)s?',
  '(de )?(4/4|6/6|8/8|12/12|24/24)',
  '\\d+ (gotas?|gts?) / (min|minuto)',
];
const MANNER = new RegExp(`(?<= )(${MANNERS.join('|')})(?= )`, 'gu');

/**
 * Whatever else is said after the only amount of a dose, "na veia, avisar se vomitar", leaves it as it is: but for what it is
 * given by, in how many parts or places, another number, or another thing that it is an amount of.
 */
const CHANGES =
  /^ (d[aeo]|sf|rl|soro|ringer|agua|abd|glicose) |[^\p{L} ]| (cada|kg|quilos?|h|horas?|min|amb[oa]s|n[oa]s|divid\p{L}+|dobr\p{L}+|efeito|outr[oa]|mais|menos|max\p{L}*|minimo) /u;

/** "1 comprimido de 20 mg" and "25 mg/kg 2,5 mL" say two things, without a sign between them. */
const STRENGTH = /(?: de)? ([\d.,]+ (?:mg|mcg)(?: \/ [a-z]+)*)(?= )/g;

/** Of "25 mg/kg,2 mL", the ",2" is no fifth; "2/3 mL" are two or three, and "2,5,5 mL" a slip. */
const AMOUNT =
  /^((?:\d+ )?(?:1\/[2348]|3\/4)|\d+(?:[.,]\d+)?) (?:d[aeo] (?:1 )?)?(\p{L}+)((?: \/ (?:(?:\d+ )?kg|ml|h|hora|min|minuto|dia))*)(.*)$/u;

/**
 * What a dose's text says. It is plain where nothing else stands there that may change the amount: of "3 g em 500 mL de soro",
 * or of "10 a 15 mL", none may be relied on.
 */
export function readDose({ doseText = '', title }: { doseText?: string | undefined; title: string }) {
  const parts = spell(doseText)
    .replace(namesOf(title), '')
    .replace(MANNER, '')
    .replace(STRENGTH, ' ; $1 ; ')
    .split(/ [;=(),:·!](?= )/)
    .map((part) => part.trim().replace(/ +/g, ' '))
    .filter(Boolean);
  const read = parts.map(readAmount);
  const amounts = read.filter((amount) => amount !== undefined);
  const isSaidOnce = new Set(amounts.map(({ unit }) => unit)).size === amounts.length;
  const [given, ...others] = amounts.filter(({ unit }) => !unit.includes('/KG'));
  // Of "25 mg/kg (500 mL ringer)" and "25 mg/kg em soro (500 mL)", the words tell of a diluent.
  const isAlone =
    others.length === 0 &&
    read.slice(0, read.indexOf(given)).every((amount) => amount?.rest === '') &&
    (amounts.length === 1 || given?.rest === '');
  const remarks = read
    .map((amount, place) => amount?.rest ?? parts[place])
    .join(' ')
    .trim();
  return {
    amounts,
    isPlain: isSaidOnce && (remarks === '' || (isAlone && !CHANGES.test(` ${remarks} `))),
    hasNumbers: parts.some((part) => /\d \p{L}/u.test(part)),
    // Typed over "1,1 mg/kg = 10 mL", an "8" may be milligrams or millilitres.
    lacksUnit: parts.length === 1 && /^[\d.,/ ]+$/.test(parts.join()),
  };
}

/**
 * "Dipirona 2,5 mL" and "RL 1 litro" name once more what is given. Initials with a vowel may be another word: "em", of
 * "Enrofloxacina Merial", tells of a diluent.
 */
function namesOf(title: string): RegExp {
  const [name = ''] = foldSearchText(title).split(/\d/);
  const words = (name.match(/\p{L}{4,}/gu) ?? []).filter((word) => !findUnit(word));
  const initials = words.map(([letter]) => letter).join('');
  const isShort = /^[^aeiou]{2,}$/.test(initials) && !findUnit(initials);
  const names = isShort ? [...words, initials] : words;
  return new RegExp(`(?<= )(?<!/ )(?:d[aeo] )?(?:${names.join('|') || '$'})(?: [\\d.,]+ %)?(?= )`, 'g');
}

/** "Um comprimido e meio, 12/12h" as " 1 1/2 comprimido , 12/12 h ". */
function spell(doseText: string): string {
  const words = foldSearchText(doseText).match(/\d+\/\d+|[.,]?\d+(?:[.,]\d+)*|\p{L}+|[^\s.]/gu) ?? [];
  const inDigits = words.map((word) => NUMBERS.find((spellings) => spellings.includes(word))?.[0] ?? word);
  return ` ${inDigits.join(' ')} `
    .replaceAll(' p / ', ' para ')
    .replaceAll(' c / ', ' com ')
    .replaceAll(' s / n ', ' se necessario ')
    .replaceAll(' por ', ' / ')
    .replace(/(\d+)( \p{L}+)? e ([13]\/[248])(?= )/gu, '$1 $3$2')
    .replace(/(\p{L}) [-–]/gu, '$1 ;');
}

function readAmount(part: string): (Amount & { rest: string }) | undefined {
  const [, count = '', word = '', per = '', rest = ''] = AMOUNT.exec(part) ?? [];
  const unit = findUnit(word);
  if (!unit) return undefined;
  const amount = count.split(' ').reduce((sum, number) => sum + readNumber(number), 0);
  // "1 comprimido/dia" is one.
  const rate = per === ' / dia' ? '' : per.replaceAll(' ', '').toUpperCase();
  return { amount, unit: unit + rate, rest };
}

/** Half a tablet is written "1/2", which is no two. */
function readNumber(said: string): number {
  const [part = '', parts] = said.split('/');
  return parts ? Number(part) / Number(parts) : parseFormNumber(said, 0);
}

/** "Comprimidos" are what the catalog counts as "CP". */
function findUnit(word: string): string | undefined {
  const one = foldSearchText(word).replace(/s$/, '');
  return UNITS.find((spellings) => spellings.includes(one))?.[0]?.toUpperCase();
}

/** By which a dose is counted, and not by the bottle or the box that holds it. */
export function isDrawnUp(unit: string): boolean {
  return ['ML', 'L', 'UI', 'CP', 'CAP', 'DOSE'].includes(findUnit(unit) ?? '');
}

/**
 * Whether tablets hardly take that quantity: a dose is never a whole box. "UN" may stand for the box or for the tablet, but
 * "2 comprimidos" are one of neither.
 */
export function isOtherCount({ amount, unit: said }: Amount, quantity: number, unit: string): boolean {
  const isBox = ['CX', 'FR'].includes(findUnit(unit) ?? '');
  return ['CP', 'CAP'].includes(said) && (isBox ? quantity >= 1 : amount !== quantity);
}

/** How many of `unit` an amount comes to; nothing where it is another thing. */
export function countIn({ amount, unit: said }: Amount, unit: string): number | undefined {
  const counted = findUnit(unit);
  if (said === 'L' && counted === 'ML') return amount * 1000;
  if (said === 'ML' && counted === 'L') return amount / 1000;
  if (said === 'UN') return counted === 'ML' || counted === 'L' ? undefined : amount;
  // Some clinics count bottles as "UN".
  return said === counted || (counted === 'UN' && ['FR', 'AMP', 'BNG', 'SER'].includes(said))
    ? amount
    : undefined;
}
