/*
 * Applies a repair plan to imported visits, their lines and animals. `LegacyRepair` plays the
 * plan's entries against `RecordsUnderRepair`, which holds the changes in memory and lets later
 * entries see what earlier ones did. Nothing is stored until the whole plan has gone through; then
 * the records and one audit event are written in the same transaction. A dry run takes the same
 * path up to that point and returns the same kind of counts.
 */
import type { AuditWriter } from '@/audit/model/event.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { answer } from '@/lib/refusal.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import {
  applyEncounterFix,
  buildPlanEncounterItems,
  buildPlannedEncounter,
  enrichAnimal,
  type LegacyRepairResult,
  retireCopy,
} from '../model/legacy-repair.ts';
import type {
  LegacyAnimalEnrichment,
  LegacyEncounterCreation,
  LegacyEncounterFix,
  LegacyFixFields,
  LegacyMerge,
  LegacyRepairPlan,
} from '../model/legacy-repair-plan.ts';
import { requireMigrationRight } from './migration-right.ts';
import { RecordsUnderRepair } from './records-under-repair.ts';

const LEGACY_REPAIR_ACTOR = { id: 'system', login: 'system-marendo-repair' };

interface RepairSurroundings {
  stores: Stores;
  records: RecordWriters;
  audit: AuditWriter;
  transaction: TransactionRunner;
}

interface RepairInput {
  plan: LegacyRepairPlan;
  dryRun?: boolean;
  userPermissions: readonly string[];
}

/** Applies reviewed corrections of imported visits: all of them, or none. */
export class RepairMarendoImportUseCase {
  private readonly deps: RepairSurroundings;

  constructor(deps: RepairSurroundings) {
    this.deps = deps;
  }

  /** A dry run only counts. */
  execute({ plan, dryRun = false, userPermissions }: RepairInput) {
    return answer(async () => {
      requireMigrationRight(userPermissions);
      const { stores, records, transaction } = this.deps;
      // One instant for the whole run, shared by the changed records and the audit event.
      const now = new Date().toISOString();
      const repair = async () => {
        // Created inside the callback, so that each call of `repair` starts with no changes and
        // with counts at zero.
        const repaired = new RecordsUnderRepair(stores);
        const result = await new LegacyRepair(repaired, plan.planId, now).apply(plan, dryRun);
        // A plan that changes nothing leaves no audit event either.
        if (!dryRun && repaired.hasChanges) {
          await repaired.write(records, now);
          await this.record(plan.planId, result, now);
        }
        return { result };
      };
      // A dry run writes nothing and so needs no transaction.
      return dryRun ? repair() : transaction.run(repair);
    });
  }

  private async record(planId: string, result: LegacyRepairResult, now: string): Promise<void> {
    await this.deps.audit.capture({
      entityName: 'encounter',
      entityId: `system-marendo-repair-${planId}`,
      eventType: 'migration.marendo.repaired',
      actor: LEGACY_REPAIR_ACTOR,
      occurredAt: now,
      module: 'atendimentos',
      payload: { planId, ...result },
      diff: {
        encountersCreated: { before: 0, after: result.encountersCreated },
        duplicatesRemoved: { before: 0, after: result.duplicatesRemoved },
      },
      syncStatus: 'queued',
      retentionClass: 'regulated',
    });
  }
}

/** One run of a plan over the records in memory. */
class LegacyRepair {
  private readonly records: RecordsUnderRepair;
  private readonly planId: string;
  private readonly now: string;
  private readonly counts = {
    encountersFixed: 0,
    encountersMerged: 0,
    duplicatesRemoved: 0,
    encountersCreated: 0,
    kmRestored: 0,
    animalsLinked: 0,
    animalsEnriched: 0,
  };
  /**
   * Holds ids of visits and animals alike; one that several entries name is listed once.
   */
  private readonly skippedNotFound = new Set<string>();

  constructor(records: RecordsUnderRepair, planId: string, now: string) {
    this.records = records;
    this.planId = planId;
    this.now = now;
  }

  /**
   * The order matters: a visit that a merge retires is already deleted when `creates` looks for
   * it. Lines are counted at the end because later entries may replace them. If a fix swaps 4
   * stored lines for 3 and a merge then gives the same visit 2, `itemsRewritten` is 2 and
   * `itemsRemoved` stays 4.
   */
  async apply(plan: LegacyRepairPlan, dryRun: boolean): Promise<LegacyRepairResult> {
    for (const fix of plan.fixes) await this.fix(fix);
    for (const merge of plan.merges) await this.merge(merge);
    for (const creation of plan.creates) await this.create(creation);
    for (const enrichment of plan.animalEnrichments ?? []) await this.enrich(enrichment);
    return {
      ...this.counts,
      itemsRewritten: this.records.newLines.length,
      itemsRemoved: this.records.removedLines.length,
      skippedNotFound: [...this.skippedNotFound],
      dryRun,
    };
  }

  private async fix(fix: LegacyEncounterFix): Promise<void> {
    const encounter = await this.findLive(fix.encounterId);
    if (!encounter) return;
    // Counts only visits whose own fields changed; a fix that touches nothing but lines shows in
    // the item counts.
    if (this.correct(encounter, fix)) this.counts.encountersFixed += 1;
    await this.replaceLines(encounter.id, fix);
    // The check keeps a missing list away from `removeLines`, which without ids would remove all
    // lines of the visit, including those just added.
    if (fix.removeItemIds?.length) await this.records.removeLines(encounter.id, fix.removeItemIds);
    this.addLines(encounter.id, fix.addItems);
  }

  /**
   * If the visit to keep is missing or deleted, its copies stay untouched. A merge counts once
   * however many copies it names: with three, one of them already deleted, `encountersMerged`
   * grows by 1 and `duplicatesRemoved` by 2.
   */
  private async merge({ keepEncounterId, dropEncounterIds, fix }: LegacyMerge): Promise<void> {
    const kept = await this.findLive(keepEncounterId);
    if (!kept) return;
    this.correct(kept, fix);
    await this.replaceLines(kept.id, fix);
    for (const id of dropEncounterIds) await this.retire(id, kept.id);
    this.counts.encountersMerged += 1;
  }

  private async retire(copyId: string, keptId: string): Promise<void> {
    const copy = await this.records.findEncounter(copyId);
    // A copy that is already gone is what the plan wants, so it isn't reported as skipped.
    if (!copy || copy.deletedAt) return;
    this.records.changeEncounter(retireCopy(copy, keptId, this.planId, this.now));
    // Also discards new lines that an earlier entry gave to the copy.
    await this.records.removeLines(copyId);
    this.counts.duplicatesRemoved += 1;
  }

  /**
   * Can be repeated with the same id: a visit that exists is not built again and only has its
   * lines replaced, while a deleted one is left deleted.
   */
  private async create(creation: LegacyEncounterCreation): Promise<void> {
    const { id, items } = creation;
    const existing = await this.records.findEncounter(id);
    if (existing?.deletedAt) return;
    if (!existing) {
      const encounter = buildPlannedEncounter(creation, this.now);
      this.records.changeEncounter(encounter);
      this.counts.encountersCreated += 1;
      // Compared with a blank visit, so kilometres and animals that come with a new visit count as
      // gains.
      this.countGains({ kmRidden: 0, animalIds: [] }, encounter);
    }
    await this.replaceLines(id, { items });
  }

  private async enrich(enrichment: LegacyAnimalEnrichment): Promise<void> {
    const animal = await this.records.findAnimal(enrichment.animalId);
    if (!animal) return void this.skippedNotFound.add(enrichment.animalId);
    const enriched = enrichAnimal(animal, enrichment, this.now);
    // `enrichAnimal` has to hand back the very same object when it has nothing to add; a copy
    // would be counted and written as a change.
    if (enriched === animal) return;
    this.records.changeAnimal(enriched);
    this.counts.animalsEnriched += 1;
  }

  /**
   * A deleted visit counts as missing: new lines would stay behind in it, and copies merged into it would take the
   * whole visit with them.
   */
  private async findLive(id: string): Promise<Encounter | undefined> {
    const encounter = await this.records.findEncounter(id);
    if (encounter && !encounter.deletedAt) return encounter;
    this.skippedNotFound.add(id);
    return undefined;
  }

  private correct(encounter: Encounter, fix: LegacyFixFields): boolean {
    const fixed = applyEncounterFix(encounter, fix, this.now);
    // Identity is the sign of no change here too, so `applyEncounterFix` must not return an equal
    // copy.
    if (fixed === encounter) return false;
    this.records.changeEncounter(fixed);
    this.countGains(encounter, fixed);
    return true;
  }

  /**
   * Only the step from nothing to something counts: 0 to 12 km does, 10 to 12 doesn't. As `before`
   * includes earlier corrections, a second entry for the same visit doesn't count the gain again.
   */
  private countGains(before: Pick<Encounter, 'kmRidden' | 'animalIds'>, after: Encounter): void {
    if (before.kmRidden === 0 && after.kmRidden > 0) this.counts.kmRestored += 1;
    if (before.animalIds.length === 0 && after.animalIds.length > 0) this.counts.animalsLinked += 1;
  }

  /** An empty list leaves the visit without any. */
  private async replaceLines(encounterId: string, { items }: LegacyFixFields): Promise<void> {
    // A fix without `items` leaves the lines alone, unlike one with an empty list.
    if (!items) return;
    await this.records.removeLines(encounterId);
    this.addLines(encounterId, items);
  }

  private addLines(encounterId: string, items: LegacyFixFields['items'] = []): void {
    this.records.addLines(encounterId, buildPlanEncounterItems(encounterId, items, this.now));
  }
}
