import { isCalled } from '@/catalog/model/medicine-name.ts';
import {
  ADMINISTRATION_ROUTE_LABELS,
  filterPosologiesBySpecies,
  formatDoseRange,
  getDoseUnit,
} from '@/catalog/model/posology.ts';
import type { Posology, Product } from '@/catalog/model/product-record.ts';
import { PHARMACEUTICAL_FORM_LABELS } from '@/catalog/model/product-vocabulary.ts';
import { joinPresent } from '@/lib/formats.ts';
import { foldSearchText, putNamedFirst, searchedBy } from '@/lib/search-text.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { createEmptyPrescriptionItem, type PrescribedMedicine } from './prescription-form.ts';
import { formatDecimalComma } from './prescription-numbers.ts';

const MIN_QUERY_LENGTH = 2;
const MAX_SUGGESTIONS = 8;

/** A product of the catalog offered while a drug's name is typed. */
export interface DrugSuggestion {
  productId: string;
  /** "Banamine · 50 mg/mL" */
  label: string;
  drugName: string;
  principioAtivo: string;
  concentration: string;
  pharmaceuticalForm: string;
  route: string;
  storageConditions: string;
  /** Needs the notification of a controlled drug. */
  tarjaPreta: boolean;
  /** For the animal's species. */
  posologies: Posology[];
}

const findsDrug = searchedBy(({ name, principioAtivo }: Product) => [name, principioAtivo]);

export function suggestDrugs(
  products: readonly Product[],
  typed: string,
  species: string,
  limit = MAX_SUGGESTIONS,
): DrugSuggestion[] {
  if (typed.trim().length < MIN_QUERY_LENGTH) return [];
  const isFound = findsDrug(typed);
  const found = products.filter((product) => product.status === 'ATIVO' && isFound(product));
  return putNamedFirst(found, typed)
    .slice(0, limit)
    .map((product) => toSuggestion(products, product, species));
}

/**
 * The product that is called as somebody wrote, or whose label was chosen from the suggestions. Of xylazine at 2% and at
 * 10% under one name, nobody has said which.
 */
export function findNamedDrug(
  products: readonly Product[],
  typed: string,
  species: string,
): DrugSuggestion | undefined {
  const active = products.filter(({ status }) => status === 'ATIVO');
  const chosen = active.find((product) => labelOf(product) === typed);
  if (chosen) return toSuggestion(products, chosen, species);
  const written = foldSearchText(typed);
  const [named, ...namesakes] = active.filter(({ name }) => foldSearchText(name) === written);
  if (!named) return undefined;
  const found = toSuggestion(products, named, species);
  const isClear = namesakes.every(({ concentracao }) => concentracao === named.concentracao);
  return isClear ? found : { ...found, concentration: '', pharmaceuticalForm: '', route: 'oral' };
}

/** The registered doses of the drug that a medicine was picked from. */
export function listPosologies(
  products: readonly Product[],
  { catalogItemId }: PrescribedMedicine,
  species: string,
): Posology[] {
  const product = products.find(({ id, status }) => id === catalogItemId && status === 'ATIVO');
  return product ? toSuggestion(products, product, species).posologies : [];
}

function toSuggestion(products: readonly Product[], product: Product, species: string): DrugSuggestion {
  const { id, name, principioAtivo, concentracao, formaFarmaceutica, viaAdministracao, tarja } = product;
  return {
    productId: id,
    label: labelOf(product),
    drugName: name,
    principioAtivo,
    concentration: concentracao,
    pharmaceuticalForm: PHARMACEUTICAL_FORM_LABELS[formaFarmaceutica] ?? '',
    route: readRegisteredRoute(viaAdministracao),
    storageConditions: product.storageConditions,
    tarjaPreta: tarja === 'preta',
    posologies: filterPosologiesBySpecies(collectPosologiesByActiveIngredient(products, product), species),
  };
}

/** Of several that aren't swallowed, the veterinarian names the one that is meant. */
function readRegisteredRoute(labels: string): string {
  const registered = Object.entries(ADMINISTRATION_ROUTE_LABELS).filter(([, label]) =>
    labels.includes(label),
  );
  const routes = registered.map(([route]) => route);
  if (routes.length === 0 || routes.includes('oral')) return 'oral';
  return routes.length === 1 ? (routes[0] ?? 'outra') : 'outra';
}

function labelOf({ name, concentracao }: Product): string {
  return joinPresent([name, concentracao]);
}

/** A dose registered for one brand serves all those with the same active ingredient. */
export function collectPosologiesByActiveIngredient(
  products: readonly Product[],
  product: Product,
): Posology[] {
  const ingredient = normalize(product.principioAtivo);
  const alike = ingredient
    ? products.filter(({ principioAtivo }) => normalize(principioAtivo) === ingredient)
    : [product];
  const different = new Map<string, Posology>();
  for (const posology of alike.flatMap(({ posologies }) => posologies)) {
    const { species, indication, minMgPerKg, maxMgPerKg } = posology;
    const key = JSON.stringify([normalize(species), normalize(indication), minMgPerKg, maxMgPerKg]);
    if (!different.has(key)) different.set(key, posology);
  }
  return [...different.values()];
}

/**
 * What typing into a medicine's name changes. A free text forgets the registered dose, which would judge the new one by
 * the old one's limits. Another product begins anew, but for the instructions: it would be prescribed in the dose, the
 * amount and by the route of the one before.
 */
export function renameDrug(
  medicine: PrescribedMedicine,
  typed: string,
  picked: DrugSuggestion | undefined,
): PrescribedMedicine {
  const { catalogItemId: _before, ...renamed } = {
    ...medicine,
    drugName: typed,
    posology: null,
    isRouteChosen: false,
  };
  if (!picked) return renamed;
  const { productId, drugName, principioAtivo, concentration, pharmaceuticalForm, route } = picked;
  const { storageConditions } = picked;
  const { writtenFor = productId } = medicine;
  const isSame = writtenFor === productId || isMeant(writtenFor, [drugName, principioAtivo]);
  const kept = isSame ? renamed : writtenBefore(productId, renamed);
  // Its name mended, a "Meloxican" of 2 mg is no injection of 20 mg/mL. One that is chosen is meant as it is.
  const isOther = (stands: string, own: string) =>
    own !== '' && stands.trim() !== '' && foldSearchText(stands) !== foldSearchText(own);
  if (
    typed !== picked.label &&
    (isOther(kept.concentration, concentration) || isOther(kept.pharmaceuticalForm, pharmaceuticalForm))
  ) {
    return { ...kept, drugName: typed, writtenFor: productId };
  }
  return {
    ...kept,
    posology: productId === medicine.catalogItemId ? medicine.posology : null,
    route: kept.route === 'oral' ? route : kept.route,
    catalogItemId: productId,
    writtenFor: productId,
    drugName,
    concentration: concentration || kept.concentration,
    pharmaceuticalForm: pharmaceuticalForm || kept.pharmaceuticalForm,
    storageConditions,
    productRoute: route,
  };
}

/**
 * Once the whole name stands there: a medicine that the clinic doesn't stock would be prescribed in the dose and by the
 * route of the product that was picked before.
 */
export function leaveDrugName(
  medicine: PrescribedMedicine,
  products: readonly Product[],
): PrescribedMedicine {
  const { drugName, catalogItemId, writtenFor } = medicine;
  if (catalogItemId || drugName.trim() === '') return medicine;
  // What is typed for it from now on isn't meant for a product that is picked over it.
  if (!writtenFor) return { ...medicine, writtenFor: drugName };
  const before = products.find(({ id }) => id === writtenFor);
  if (before && isMeant(drugName, [before.name, before.principioAtivo])) return medicine;
  // "Dip" may have been left for "Dipirona" to be written out later.
  const isWrittenOut = foldSearchText(drugName).startsWith(foldSearchText(writtenFor));
  if (!before && (isWrittenOut || isMeant(drugName, [writtenFor])))
    return { ...medicine, writtenFor: drugName };
  return { ...writtenBefore(drugName, medicine), drugName, writtenFor: drugName };
}

/** A "Meloxican" whose name is mended stays as it was written. */
function isMeant(written: string, names: readonly string[]): boolean {
  return isCalled(written, names) || names.some((name) => differsByOneLetter(written, name));
}

/** Within a long word: "Vitamina K" is no mistyped "Vitamina C", B12 no B1, and "Avermectina" no "Ivermectina". */
function differsByOneLetter(before: string, after: string): boolean {
  const [one, other] = [foldSearchText(before), foldSearchText(after)];
  const listExact = (text: string) => text.split(' ').filter((word) => word.length < 5 || /\d/.test(word));
  if (one[0] !== other[0] || listExact(one).join() !== listExact(other).join()) return false;
  const place = [...one].findIndex((letter, at) => letter !== other[at]);
  const [rest, otherRest] =
    place < 0 ? ['', other.slice(one.length)] : [one.slice(place), other.slice(place)];
  return [otherRest, otherRest.slice(1)].includes(rest.slice(1)) || rest === otherRest.slice(1);
}

/** Whoever comes back to a product finds what was written for it: one name may be typed over another that begins alike. */
function writtenBefore(productId: string, medicine: PrescribedMedicine): PrescribedMedicine {
  const { replaced, ...left } = medicine;
  const { id, instructions } = medicine;
  const found = replaced?.writtenFor === productId ? replaced : createEmptyPrescriptionItem();
  return { ...found, id, instructions, replaced: left };
}

/**
 * Begins with the lowest dose. What the literature leaves open stays as it was typed; what another indication had filled
 * in goes with it.
 */
export function applyPosology(medicine: PrescribedMedicine, posology: Posology | null): PrescribedMedicine {
  const [before, filled] = [readPosology(medicine.posology), readPosology(posology)];
  const choose = (field: 'dose' | 'frequency' | 'duration') =>
    filled[field] || (medicine[field] === before[field] ? '' : medicine[field]);
  return {
    ...medicine,
    posology,
    dose: choose('dose'),
    frequency: choose('frequency'),
    duration: choose('duration'),
    ...(medicine.route === before.route && {
      route: medicine.productRoute ?? 'oral',
      isRouteChosen: false,
    }),
    ...(filled.route && { route: filled.route, isRouteChosen: true }),
  };
}

function readPosology(posology: Posology | null) {
  const { minMgPerKg = null, route = '', frequency = '', duration = '' } = posology ?? {};
  const dose =
    posology && minMgPerKg !== null ? `${formatDecimalComma(minMgPerKg)} ${getDoseUnit(posology)}` : '';
  return { dose, route, frequency, duration };
}

/**
 * The same medicines for another animal: what one is given at a time is another one's overdose, and so is a horse's dose
 * for a dog.
 */
export function prescribeFor(
  { id: animalId, species }: Pick<Animal, 'id' | 'species'>,
  items: readonly PrescribedMedicine[],
) {
  const isMeantFor = (posology: Posology) => filterPosologiesBySpecies([posology], species).length > 0;
  return {
    animalId,
    items: items.map(({ replaced: _before, ...item }) => {
      const isDosed = !item.posology || isMeantFor(item.posology);
      const medicine = isDosed ? item : { ...applyPosology(item, null), dose: '' };
      return medicine.isAmountComputed ? medicine : { ...medicine, amountPerAdministration: '' };
    }),
  };
}

export function describePosology(posology: Posology): string {
  return [posology.indication, formatDoseRange(posology)].filter(isNonBlankText).join(' — ');
}

function normalize(text: string): string {
  return text.trim().toLowerCase();
}
