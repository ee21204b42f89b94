/*
 * Words a query for works that may give a dose, and reads the records found into hits that can be
 * sorted. Reading a record also picks the dose sentences out of its abstract and classifies its
 * evidence. One ordered table decides both that class and the rank in sorting, so moving a row
 * changes both.
 */
import { foldSearchText } from '@/lib/search-text.ts';
import { textOrAbsent } from '@/lib/stored-values.ts';
import { asPlainObject, firstNonBlankText, isFiniteNumber, type PlainObject } from '@/lib/values.ts';

/** A scientific work that may give a dose. */
export interface LiteratureHit {
  id: string;
  title: string;
  journal: string;
  year: number | null;
  url: string;
  isOpenAccess: boolean;
  /** Of its abstract. */
  doseSentences: string[];
  evidence: EvidenceLevel;
}

export interface LiteratureQuestion {
  activeIngredient: string;
  species: string;
  minYear: number;
}

export interface LiteratureAnswer {
  totalHits: number;
  hits: LiteratureHit[];
}

/** What weighs most, first. */
const EVIDENCE = [
  ['revisao_sistematica', /systematic review/i],
  ['meta_analise', /meta[- ]analysis/i],
  ['ensaio_randomizado', /randomized controlled trial/i],
  ['revisao', /review/i],
  ['outro', /^/],
] as const;
type EvidenceLevel = (typeof EVIDENCE)[number][0];

/** Works are indexed in English. */
const SPECIES_TERMS = {
  equino: 'horse OR horses OR equine',
  bovino: 'cattle OR bovine OR cow',
  canino: 'dog OR dogs OR canine',
  felino: 'cat OR cats OR feline',
  ovino: 'sheep OR ovine',
  caprino: 'goat OR caprine',
  suino: 'pig OR swine OR porcine',
};

/**
 * A number, a unit and "/ kg", with comma or point and in either case: "1,1 mg/kg" and "0.25 MG /
 * KG" match, "50 mg/mL" doesn't.
 */
const DOSE_PER_WEIGHT = /\d\s*[.,]?\d*\s*(mg|µg|mcg|g|UI|IU)\s*\/\s*kg/i;
const MAX_SENTENCES = 4;

/**
 * The species is compared without accents or case, and by its beginning. An unknown species or a
 * missing year drops its clause and widens the search.
 */
export function buildLiteratureQuery(activeIngredient: string, species: string, minYear?: number): string {
  const named = foldSearchText(species);
  const terms = Object.entries(SPECIES_TERMS).find(([key]) => named.startsWith(key))?.[1];
  return [
    `(${activeIngredient.trim()})`,
    ...(terms ? [`(${terms})`] : []),
    '(dose OR dosage OR posology OR pharmacokinetics)',
    ...(minYear ? [`(FIRST_PDATE:[${minYear}-01-01 TO 3000-12-31])`] : []),
  ].join(' AND ');
}

export function readLiteratureHit(
  record: PlainObject,
  addresses: { doi: string; article: string },
): LiteratureHit {
  const text = (field: string) => textOrAbsent(record[field]) ?? '';
  const doi = text('doi');
  // An empty text becomes 0 and a missing field NaN; both end as null below.
  const year = Number(record['pubYear']);
  const types = asPlainObject(record['pubTypeList'])['pubType'];
  return {
    id: firstNonBlankText(text('id'), doi, text('pmid')),
    title: withoutMarkup(text('title'), ''),
    journal: textOrAbsent(asPlainObject(asPlainObject(record['journalInfo'])['journal'])['title']) ?? '',
    year: isFiniteNumber(year) && year > 0 ? year : null,
    url: doi ? `${addresses.doi}/${doi}` : `${addresses.article}/${text('source') || 'MED'}/${text('id')}`,
    isOpenAccess: record['isOpenAccess'] === 'Y',
    doseSentences: extractDoseSentences(text('abstractText')),
    evidence: classifyEvidence(Array.isArray(types) ? types.map(String) : []),
  };
}

export function compareLiteratureHits(a: LiteratureHit, b: LiteratureHit): number {
  return rankOf(a) - rankOf(b) || (b.year ?? 0) - (a.year ?? 0);
}

/**
 * The table's order decides, not that of the types: Review with Meta-Analysis gives meta_analise.
 * "Systematic Review" matches the plain review pattern too, so its row must stay above. Without
 * types the result is outro.
 */
export function classifyEvidence(types: readonly string[]): EvidenceLevel {
  return EVIDENCE.find(([, pattern]) => types.some((type) => pattern.test(type)))?.[0] ?? 'outro';
}

export function extractDoseSentences(abstract: string): string[] {
  // Tags become spaces, or words on both sides of one would run together. A sentence ends where
  // space and then a capital or a bracket follow the mark, so "1.1 mg" stays whole.
  return withoutMarkup(abstract, ' ')
    .replace(/\s+/g, ' ')
    .split(/(?<=[.!?])\s+(?=[A-Z(])/)
    .filter((sentence) => DOSE_PER_WEIGHT.test(sentence))
    .slice(0, MAX_SENTENCES);
}

function withoutMarkup(text: string, replacement: string): string {
  return text.replace(/<[^>]*>/g, replacement).trim();
}

function rankOf({ evidence }: LiteratureHit): number {
  return EVIDENCE.findIndex(([level]) => level === evidence);
}
