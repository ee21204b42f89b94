import { financeiroUseCases } from '@/container/finance.ts';
import { syncEngine } from '@/container/index.ts';
import {
  backfillMissingClients,
  repairReactivatedChargeState,
  repairReferenceCostScaleAgain,
} from '@/container/repairs.ts';
import { isLinkedToServer } from '@/platform/device-values.ts';
import type { LogContext } from '@/platform/log.ts';
import { isCriticalRestoreInProgress } from '@/platform/restore-marker.ts';
import { bootstrapLogger, logFailure } from './bootstrap-log.ts';

/** Work on the clinic's data that each start does once, when nobody waits for it. */
interface UpkeepTask {
  /** Gives the figures to log, or nothing when there was nothing to do. */
  run: () => Promise<LogContext | undefined>;
  done: string;
  failed: string;
}

const UPKEEP_TASKS: readonly UpkeepTask[] = [
  {
    run: rebuildMissingClients,
    done: 'Clientes ausentes reconstruídos no bootstrap.',
    failed: 'Falha ao reconstruir clientes ausentes no bootstrap.',
  },
  {
    run: () => countRepaired(repairReferenceCostScaleAgain),
    done: 'Custos com escala errada corrigidos no bootstrap.',
    failed: 'Falha ao corrigir a escala de custos no bootstrap.',
  },
  {
    run: () => countRepaired(repairReactivatedChargeState),
    done: 'Títulos reativados voltaram às listas no bootstrap.',
    failed: 'Falha ao reparar títulos reativados no bootstrap.',
  },
  {
    run: () => settleDueInstallments(),
    done: 'Baixas automáticas de parcelas vencidas processadas no bootstrap.',
    failed: 'Falha ao processar baixas automáticas de parcelas no bootstrap.',
  },
  {
    run: () => repairReceivables('repairDenormalizedClientNames'),
    done: 'Nomes de cliente denormalizados reparados no bootstrap.',
    failed: 'Falha ao reparar nomes denormalizados de cliente no bootstrap.',
  },
  {
    run: () => repairReceivables('reconcileDuplicateEncounterCharges'),
    done: 'Títulos duplicados de atendimento reconciliados no bootstrap.',
    failed: 'Falha ao reconciliar títulos duplicados de atendimento no bootstrap.',
  },
  {
    run: () => repairReceivables('reconcileDuplicateInstallments'),
    done: 'Parcelas duplicadas reconciliadas no bootstrap.',
    failed: 'Falha ao reconciliar parcelas duplicadas no bootstrap.',
  },
  {
    run: () => repairReceivables('reconcileChargeStatus'),
    done: 'Status de títulos reconciliados no bootstrap.',
    failed: 'Falha ao reconciliar status de títulos no bootstrap.',
  },
];

/** One after the other; one that fails doesn't keep the next from its turn. */
export async function runUpkeep(): Promise<void> {
  for (const { run, done, failed } of UPKEEP_TASKS) {
    // Half restored by another tab, a clinic seems to lack clients that are about to come.
    if (isCriticalRestoreInProgress()) break;
    await logFailure(failed, async () => {
      const figures = await run();
      if (figures) bootstrapLogger.info(done, figures);
    });
  }
}

/** Until this device has received all records, a missing client may simply not have arrived yet. */
async function rebuildMissingClients(): Promise<LogContext | undefined> {
  return hasAllRecords() ? countRepaired(backfillMissingClients) : undefined;
}

async function settleDueInstallments(): Promise<LogContext | undefined> {
  const result = await financeiroUseCases.processAutoSettlements.execute();
  return result.paymentsCreated > 0 ? { ...result } : undefined;
}

type ReceivablesRepair =
  | 'repairDenormalizedClientNames'
  | 'reconcileDuplicateEncounterCharges'
  | 'reconcileDuplicateInstallments'
  | 'reconcileChargeStatus';

/** Half of a charge's payments would make it look as if more were owed. */
async function repairReceivables(repair: ReceivablesRepair): Promise<LogContext | undefined> {
  if (!hasAllRecords()) return undefined;
  const result = await financeiroUseCases[repair].execute();
  const hasRepaired = Object.values(result).some((value) => Array.isArray(value) && value.length > 0);
  return hasRepaired ? { ...result } : undefined;
}

function hasAllRecords(): boolean {
  return !isLinkedToServer() || syncEngine.hasCaughtUp();
}

async function countRepaired(repair: () => Promise<number>): Promise<LogContext | undefined> {
  const repaired = await repair();
  return repaired > 0 ? { repaired } : undefined;
}
