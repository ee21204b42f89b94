/*
 * Turns each decision about a conflict or a quarantined change into a `ReviewAction`: the work to
 * do, the notice for its success and a fallback text for its failure. Building one changes
 * nothing; the work starts when a caller such as `perform` or the text dialog calls `run`, and
 * `done` is to be shown only once that has resolved. Labels and counts in the texts are fixed at
 * the moment of building.
 */
import type { CatalogConflictReview } from '@/catalog/model/catalog-review.ts';
import { catalogReviews, conflictResolutionService, quarantine } from '@/container/index.ts';
import { failureMessage } from '@/lib/failures.ts';
import { isAboutTexts, type SyncConflictRecord } from '@/sync/model/conflict.ts';
import type { QuarantinedRecord } from '@/sync/model/quarantine.ts';
import type { AlertTone } from '@/ui/index.ts';

export interface ReviewNotice {
  tone: AlertTone;
  text: string;
}

/** What a person can decide about a refused or held change. */
export interface ReviewAction {
  /**
   * Must reject when the decision was not carried out, because callers take a resolved promise as
   * success whatever its value.
   */
  run: () => Promise<unknown>;
  done: ReviewNotice;
  /** Shown when the failure itself says nothing. */
  failure: string;
}

export function resendCatalogRecord(review: CatalogConflictReview, userId: string): ReviewAction {
  return {
    run: () => catalogReviews.requeueCatalogLocalVersion(review, userId),
    done: success(
      `${review.entityLabel} preparado para novo envio. Revise o cadastro e acompanhe a próxima sincronização.`,
    ),
    failure: 'Falha ao preparar o reenvio da versão local.',
  };
}

/** For a record that this device no longer has. */
export function discardCatalogChange(review: CatalogConflictReview): ReviewAction {
  // Goes through the same quarantine call as `dismissQuarantined`, so a catalog review has to
  // carry what that call needs of a record.
  return {
    run: () => quarantine.dismissQuarantinedRecord(review),
    done: success(`${review.entityLabel}: alteração descartada. Nada foi enviado ao servidor.`),
    failure: 'Falha ao descartar item da quarentena.',
  };
}

/**
 * `isAboutTexts` changes only the wording; the service gets the same call for texts and for whole
 * records.
 */
export function keepLocal(conflict: SyncConflictRecord): ReviewAction {
  return {
    run: () => conflictResolutionService.keepLocal(conflict),
    done: success(
      isAboutTexts(conflict)
        ? 'Fica o seu texto. Ele segue para os outros aparelhos.'
        : 'Sua versão foi recolocada na fila para sobrescrever o servidor na próxima sincronização.',
    ),
    failure: 'Falha ao salvar sua versão por cima.',
  };
}

/**
 * Serves the single choice and, through `TEXT_CHOICES`, the text dialog. `acceptAllRemote` calls
 * the service directly, so a step added here would not reach it.
 */
export function acceptRemote(conflict: SyncConflictRecord): ReviewAction {
  return {
    run: () => conflictResolutionService.acceptRemote(conflict),
    done: success(
      isAboutTexts(conflict)
        ? 'Fica o texto da outra pessoa.'
        : 'Mantida a versão mais recente (do servidor). Sua edição anterior foi descartada.',
    ),
    failure: 'Falha ao manter a versão mais recente.',
  };
}

/** Of two texts, neither is the better for being the later one. */
export const TEXT_CHOICES = [
  { label: 'Fica o da outra pessoa', actionOn: acceptRemote },
  { label: 'Fica o meu', actionOn: keepLocal },
];

export function dismissConflict(conflict: SyncConflictRecord): ReviewAction {
  return {
    run: () => conflictResolutionService.dismiss(conflict),
    done: {
      tone: 'info',
      text: 'Conflito dispensado. Sua versão local foi mantida; nada foi enviado ao servidor.',
    },
    failure: 'Falha ao dispensar o conflito.',
  };
}

/**
 * The number in the success text is the length of the list when the action is built. It holds
 * because `run` resolves only after every conflict was accepted; one failure rejects the whole.
 */
export function acceptAllRemote(conflicts: readonly SyncConflictRecord[]): ReviewAction {
  return {
    run: () => acceptOneByOne(conflicts),
    done: success(`${conflicts.length} conflito(s) resolvido(s) mantendo a versão mais recente.`),
    failure: 'Falha ao resolver todos os conflitos.',
  };
}

export function resendQuarantined(record: QuarantinedRecord): ReviewAction {
  return {
    run: () => quarantine.requeueQuarantinedRecord(record),
    done: success(`${record.entityLabel} reenfileirado para nova tentativa de envio.`),
    failure: 'Falha ao reenfileirar item da quarentena.',
  };
}

export function dismissQuarantined(record: QuarantinedRecord): ReviewAction {
  return {
    run: () => quarantine.dismissQuarantinedRecord(record),
    done: {
      tone: 'info',
      text: `Quarentena de ${record.entityLabel} descartada. Nada foi enviado ao servidor.`,
    },
    failure: 'Falha ao descartar item da quarentena.',
  };
}

/**
 * Accepts the conflicts in order, each after the one before it has ended, and stops at the first
 * failure. Those already accepted stay so, and the later ones are not touched; an empty list
 * resolves at once.
 */
async function acceptOneByOne(conflicts: readonly SyncConflictRecord[]): Promise<void> {
  // The index equals the number already accepted: a failure at index 2 of 5 reports “Resolvidos 2
  // de 5.”
  for (const [done, conflict] of conflicts.entries()) {
    try {
      await conflictResolutionService.acceptRemote(conflict);
    } catch (error) {
      const message = failureMessage(error);
      // An empty message is passed on empty, without the count, which leaves room for the caller's
      // own `failure` text.
      throw new Error(message && `Resolvidos ${done} de ${conflicts.length}. ${message}`);
    }
  }
}

function success(text: string): ReviewNotice {
  return { tone: 'success', text };
}
