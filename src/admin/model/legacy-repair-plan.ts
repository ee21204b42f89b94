/*
 * Turns the text of a repair plan into a typed plan and a summary of its counts and totals; no
 * visit is changed here. Reading goes from the outside in: the file, its lists, the records in
 * them, then their fields. Labels such as creates[2].items[0] are passed down on the way, so that
 * a refusal names the exact place. A refusal ends the reading, so a plan comes out whole or not at
 * all. The summary is worked out from the plan already read and relies on the numbers checked
 * there.
 */
import type { EncounterItemType } from '@/encounters/domain/model/item.ts';
import { refuse } from '@/lib/refusal.ts';
import { nonBlankOrAbsent, presentFields, textOr } from '@/lib/stored-values.ts';
import { isFiniteNumber, isOneOf, isPlainObject, type PlainObject } from '@/lib/values.ts';
import {
  type PlanReading,
  readPlanFile,
  readToFirstFault,
  requireList,
  requireRecord,
  requireText,
  requireTexts,
} from './legacy-plan-file.ts';

/** Reviewed corrections of the visits that were imported from the clinic's earlier system. */
export interface LegacyRepairPlan {
  /** Names the run in the audit trail. */
  planId: string;
  fixes: LegacyEncounterFix[];
  merges: LegacyMerge[];
  creates: LegacyEncounterCreation[];
  animalEnrichments?: LegacyAnimalEnrichment[];
}

/** What is absent stays as it is. */
export interface LegacyFixFields {
  encounterDate?: string;
  animalIds?: string[];
  /**
   * Used only together with animalIds that differ from those of the visit; applyEncounterFix
   * passes over names that come alone.
   */
  animalNames?: string[];
  /** Animals of the earlier system that were never registered here. */
  unregisteredAnimalNames?: string[];
  kmRidden?: number;
  kmRateApplied?: number;
  /** Take the place of all lines of the visit. */
  items?: LegacyPlanItem[];
  /**
   * Not part of plannedItemsTotal in the summary, which adds up items alone.
   */
  addItems?: LegacyPlanItem[];
  removeItemIds?: string[];
}

export interface LegacyEncounterFix extends LegacyFixFields {
  encounterId: string;
}

/** One visit to several animals, which the import had made into one for each. */
export interface LegacyMerge {
  keepEncounterId: string;
  /**
   * Must not contain keepEncounterId; readMerge refuses such a plan.
   */
  dropEncounterIds: string[];
  fix: LegacyFixFields;
}

export interface LegacyEncounterCreation {
  /**
   * Unique among the creations of one plan, and becomes the id of the new visit.
   */
  id: string;
  encounterNumber: string;
  clientId: string;
  clientName: string;
  encounterDate: string;
  animalIds: string[];
  /** Some plans lack them; then the visit can't be created. */
  animalNames?: string[];
  chiefComplaint: string;
  clinicalNarrative: string;
  kmRidden: number;
  kmRateApplied: number;
  items: LegacyPlanItem[];
}

export interface LegacyPlanItem {
  type: EncounterItemType;
  catalogItemId: string;
  catalogItemName: string;
  quantity: number;
  unitPrice: number;
  /**
   * Null when the plan gives no animal or a blank one, so a line need not belong to a single
   * animal.
   */
  animalId: string | null;
}

export interface LegacyAnimalEnrichment {
  animalId: string;
  birthDate?: string;
  breed?: string;
  coat?: string;
}

export interface LegacyRepairPlanSummary {
  planId: string;
  fixes: number;
  fixesRewritingItems: number;
  merges: number;
  duplicatesToRemove: number;
  creates: number;
  animalEnrichments: number;
  plannedItemsTotal: number;
  plannedKmTotal: number;
  encountersWithKm: number;
}

export function validateLegacyRepairPlan(
  text: string,
): PlanReading<LegacyRepairPlan, LegacyRepairPlanSummary> {
  // The reading is handed over as a function, not as a result, so that a refusal raised anywhere
  // below happens inside readToFirstFault.
  return readToFirstFault(() => readRepairPlan(text), summarize);
}

function readRepairPlan(text: string): LegacyRepairPlan {
  const file = readPlanFile(
    text,
    'O arquivo não é um JSON válido. Confira se é o arquivo do plano de reparo.',
    'O arquivo não contém um plano de reparo.',
  );
  // Recognises a backup by its two objects, stores and meta. This comes before the planId check,
  // because a backup would otherwise be turned down for a missing planId, which hides that the
  // wrong file was chosen.
  if (isPlainObject(file['stores']) && isPlainObject(file['meta']))
    refuse('Este é um arquivo de BACKUP, não um plano de reparo. Use a seção de restauração para backups.');
  const planId = requireText(
    file['planId'],
    'O plano não tem planId — sem ele a rodada não pode ser auditada.',
  );
  const listOf = (name: string) => requireList(file[name], `O plano não tem a lista "${name}".`);
  // All three lists are demanded before an entry of any is read, so a missing "creates" is
  // reported even when fixes[0] is faulty too.
  const [fixes, merges, creates] = [listOf('fixes'), listOf('merges'), listOf('creates')];
  const plan = {
    planId,
    fixes: fixes.map((fix, index) => readFix(fix, `fixes[${index}]`)),
    merges: merges.map((merge, index) => readMerge(merge, `merges[${index}]`)),
    creates: readCreations(creates),
  };
  // Plans without this list are valid, and the key then stays off the plan. Only undefined counts
  // as missing; null goes on to requireList.
  if (file['animalEnrichments'] === undefined) return plan;
  const enrichments = requireList(file['animalEnrichments'], 'animalEnrichments deveria ser uma lista.');
  return { ...plan, animalEnrichments: enrichments.map(readEnrichment) };
}

function readFix(value: unknown, label: string): LegacyEncounterFix {
  const fix = requireRecord(value, `${label} não é uma correção válida.`);
  const encounterId = requireText(fix['encounterId'], `${label}.encounterId está vazio.`);
  return { encounterId, ...readFixFields(fix, label) };
}

function readMerge(value: unknown, label: string): LegacyMerge {
  const merge = requireRecord(value, `${label} não é uma consolidação válida.`);
  const keepEncounterId = requireText(merge['keepEncounterId'], `${label}.keepEncounterId está vazio.`);
  const dropEncounterIds = requireTexts(
    merge['dropEncounterIds'],
    `${label}.dropEncounterIds deveria ser uma lista de ids.`,
  );
  // The dropped visits are meant to go in favour of the kept one; with its id in both places, the
  // merge would remove the visit it should leave.
  if (dropEncounterIds.includes(keepEncounterId))
    refuse(`${label}: o atendimento mantido também está na lista de remoção.`);
  const fix = requireRecord(merge['fix'], `${label}.fix está faltando.`);
  return { keepEncounterId, dropEncounterIds, fix: readFixFields(fix, `${label}.fix`) };
}

/**
 * Shared by fixes and merges; the label tells them apart, as in fixes[0].kmRidden and
 * merges[0].fix.kmRidden. Only undefined counts as absent, so a null date or distance reaches its
 * reader instead of being passed over.
 */
function readFixFields(fix: PlainObject, label: string): LegacyFixFields {
  /** The field through its reader, which refuses it; absent when the plan lacks it. */
  const read = <Value>(name: string, reader: (value: unknown, reason: string) => Value, reason: string) =>
    fix[name] === undefined ? undefined : reader(fix[name], `${label}.${name}${reason}`);
  // Items need a reader of their own because readPlanItems takes a label to extend with an index,
  // not a finished reason.
  const readItems = (name: string) =>
    fix[name] === undefined ? undefined : readPlanItems(fix[name], `${label}.${name}`);
  return presentFields({
    encounterDate: read('encounterDate', requireText, ' deveria ser uma data em texto.'),
    animalIds: read('animalIds', requireTexts, ' deveria ser uma lista de identificadores.'),
    kmRidden: read('kmRidden', requireNumber, ' deveria ser um número.'),
    kmRateApplied: read('kmRateApplied', requireNumber, ' deveria ser um número.'),
    items: readItems('items'),
    addItems: readItems('addItems'),
    removeItemIds: read('removeItemIds', requireTexts, ' deveria ser uma lista de identificadores de item.'),
    animalNames: readNames(fix['animalNames']),
    unregisteredAnimalNames: readNames(fix['unregisteredAnimalNames']),
  });
}

function readCreations(creates: readonly unknown[]): LegacyEncounterCreation[] {
  // Filled while the creations are read in order. With the ids a, b, a it is creates[2] that gets
  // refused, since the first use of an id is the one that stands.
  const known = new Set<string>();
  return creates.map((value, index) => {
    const label = `creates[${index}]`;
    const creation = readCreation(value, label);
    if (known.has(creation.id)) refuse(`${label}.id "${creation.id}" está repetido no plano.`);
    known.add(creation.id);
    return creation;
  });
}

/**
 * Stricter than a fix, since there is no stored visit to fall back on: ids, number, client, date,
 * distance, rate and items are all required. Complaint, narrative and animal names may be missing
 * without a refusal here. Animal ids given as numbers become text, 7 turning into "7".
 */
function readCreation(value: unknown, label: string): LegacyEncounterCreation {
  const creation = requireRecord(value, `${label} não é um atendimento válido.`);
  const text = (name: string) => requireText(creation[name], `${label}.${name} está vazio.`);
  const distance = (name: string) =>
    requireAmount(creation[name], `${label}.${name} precisa ser um número não negativo.`);
  return {
    id: text('id'),
    encounterNumber: text('encounterNumber'),
    clientId: text('clientId'),
    clientName: text('clientName'),
    encounterDate: text('encounterDate'),
    animalIds: requireList(creation['animalIds'], `${label}.animalIds deveria ser uma lista.`).map(String),
    kmRidden: distance('kmRidden'),
    kmRateApplied: distance('kmRateApplied'),
    items: readPlanItems(creation['items'], `${label}.items`),
    chiefComplaint: textOr(creation['chiefComplaint']),
    clinicalNarrative: textOr(creation['clinicalNarrative']),
    ...presentFields({ animalNames: readNames(creation['animalNames']) }),
  };
}

function readPlanItems(value: unknown, label: string): LegacyPlanItem[] {
  const items = requireList(value, `${label} deveria ser uma lista de itens.`);
  return items.map((item, index) => readPlanItem(item, `${label}[${index}]`));
}

function readPlanItem(value: unknown, label: string): LegacyPlanItem {
  const item = requireRecord(value, `${label} não é um item válido.`);
  // Taken out as constants so that the checks below narrow their types and both can go into the
  // result without a cast.
  const { type, quantity } = item;
  if (!isOneOf(['product', 'service', 'exam'], type))
    refuse(`${label}.type precisa ser product, service ou exam.`);
  const catalogItemId = requireText(
    item['catalogItemId'],
    `${label}.catalogItemId está vazio — todo item precisa apontar para o catálogo.`,
  );
  const catalogItemName = requireText(item['catalogItemName'], `${label}.catalogItemName está vazio.`);
  // Zero is refused for a quantity but accepted for a price: a free line is valid, a line of
  // nothing is not.
  if (!isFiniteNumber(quantity) || quantity <= 0)
    refuse(`${label}.quantity precisa ser um número maior que zero.`);
  const unitPrice = requireAmount(
    item['unitPrice'],
    `${label}.unitPrice precisa ser um número não negativo.`,
  );
  const animalId = nonBlankOrAbsent(item['animalId']) ?? null;
  return { type, catalogItemId, catalogItemName, quantity, unitPrice, animalId };
}

function readEnrichment(value: unknown, index: number): LegacyAnimalEnrichment {
  // One reason serves both faults, an entry that is no record and a record without an animal id.
  const reason = `animalEnrichments[${index}].animalId está vazio.`;
  const enrichment = requireRecord(value, reason);
  return {
    animalId: requireText(enrichment['animalId'], reason),
    ...presentFields({
      birthDate: nonBlankOrAbsent(enrichment['birthDate']),
      breed: nonBlankOrAbsent(enrichment['breed']),
      coat: nonBlankOrAbsent(enrichment['coat']),
    }),
  };
}

/**
 * Refuses nothing: whatever is no list counts as absent. Entries are mapped and not filtered, so
 * each name keeps its position in the list.
 */
function readNames(value: unknown): string[] | undefined {
  return Array.isArray(value) ? value.map((name) => textOr(name)) : undefined;
}

function requireNumber(value: unknown, reason: string): number {
  return isFiniteNumber(value) ? value : refuse(reason);
}

/**
 * Takes zero, unlike the check on quantities; requireNumber is the variant that leaves the sign
 * open.
 */
function requireAmount(value: unknown, reason: string): number {
  return isFiniteNumber(value) && value >= 0 ? value : refuse(reason);
}

function summarize(plan: LegacyRepairPlan): LegacyRepairPlanSummary {
  const { planId, fixes, merges, creates, animalEnrichments = [] } = plan;
  // Creations can stand beside the fixes because they have the same kmRidden and items fields, so
  // one pass covers every visit the plan gives lines or distance.
  const changed: readonly LegacyFixFields[] = [...fixes, ...merges.map(({ fix }) => fix), ...creates];
  const distances = changed.map(({ kmRidden = 0 }) => kmRidden);
  const items = changed.flatMap((fix) => fix.items ?? []);
  // With distances of 12, none and 0, plannedKmTotal is 12 and encountersWithKm is 1. Lines of 2
  // at 50 and 1 at 30.5 give a plannedItemsTotal of 130.5, not rounded here. An empty items list
  // doesn't count as a rewrite, and an id dropped by two merges counts twice.
  return {
    planId,
    fixes: fixes.length,
    fixesRewritingItems: fixes.filter((fix) => fix.items && fix.items.length > 0).length,
    merges: merges.length,
    duplicatesToRemove: merges.flatMap(({ dropEncounterIds }) => dropEncounterIds).length,
    creates: creates.length,
    animalEnrichments: animalEnrichments.length,
    plannedItemsTotal: items.reduce((total, { quantity, unitPrice }) => total + quantity * unitPrice, 0),
    plannedKmTotal: distances.reduce((total, km) => total + km, 0),
    encountersWithKm: distances.filter((km) => km > 0).length,
  };
}
