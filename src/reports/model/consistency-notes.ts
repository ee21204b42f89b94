/*
 * Chooses the warnings shown beside a report, from its basis and from the counts in its summaries.
 * Each condition yields either its text or false, and given drops the false ones at the end, so
 * the order in the lists is the order on the page. The printed version also takes the cash book's
 * counts; the one for the screen tells of active filters instead. Both share the notes on the
 * basis, on sync and on costs.
 */
import type { CashBookSummary } from './cash-book.ts';
import type { ReportBasis, ReportSummary } from './report.ts';

/**
 * What `condition && text` evaluates to; the conditions must be real booleans, since a bare count
 * would leave a 0 in the list.
 */
type Note = false | string;

/** For the printed document, which tells of the whole report. */
export function buildConsistencyNotes(
  basis: ReportBasis,
  summary: ReportSummary,
  cashBook: CashBookSummary,
): string[] {
  // The report and the cash book keep their own sync counts, so a waiting change can bring up a
  // note for each.
  return given([
    BASIS_NOTES[basis],
    ...syncNotes(summary),
    cashBook.snapshotOutflowCount > 0 &&
      'Livro Caixa: saídas de contas a pagar usam snapshot da baixa atual; histórico granular de múltiplas baixas depende de ledger específico de pagamentos a pagar.',
    cashBook.pendingSyncCount > 0 &&
      'Livro Caixa contém lançamentos locais pendentes de sincronização; não use como fechamento contábil final até reconciliar a outbox.',
    cashBook.failedSyncCount > 0 &&
      'Livro Caixa contém lançamento com falha/conflito de sync; concilie antes de exportar ou fechar período.',
    ...costNotes(
      summary,
      'Produtos com custo de estoque usam movimento, alocação ou lote disponível antes do cadastro agregado.',
    ),
  ]);
}

/** For the screen, whether its items are filtered or not. */
export function buildFilteredConsistencyNotes(
  basis: ReportBasis,
  summary: ReportSummary,
  hasActiveItemFilter: boolean,
): string[] {
  // The basis has a note in every case, so the result is never empty. Without a filter the two
  // notes on filters become false and drop out.
  return given([
    BASIS_NOTES[basis],
    hasActiveItemFilter &&
      'Filtros de tipo/busca recalculam KPIs, receita e lucro por tipo, tabela e gráfico sem mutar dados de origem.',
    hasActiveItemFilter &&
      'Livro Caixa permanece financeiro geral do período; filtros de item não alteram o ledger.',
    ...syncNotes(summary),
    ...costNotes(
      summary,
      'Produtos com movimento de estoque usam custo do lote/movimento vinculado ao atendimento.',
    ),
  ]);
}

/**
 * Both functions read this only when called, so it may stand below them. The Record type demands a
 * text for each basis.
 */
const BASIS_NOTES: Readonly<Record<ReportBasis, string>> = {
  competence:
    'Base de competência: lançamentos operacionais usam atendimentos em execução, em lote, finalizados ou faturados.',
  cash: 'Base de caixa: vendas por item são proporcionais aos recebimentos vinculados no período.',
};

function syncNotes({ pendingSyncCount, failedSyncCount }: ReportSummary): Note[] {
  return [
    pendingSyncCount > 0 &&
      'Há dados locais com sincronização pendente; valide o status remoto antes de decisão contábil final.',
    failedSyncCount > 0 && 'Há falhas/conflitos de sync que podem afetar conciliação remota dos relatórios.',
  ];
}

/**
 * The two callers word the note on stock costs differently, so it comes in as a parameter; its
 * condition and its place among the others stay the same.
 */
function costNotes(summary: ReportSummary, stockCostNote: string): Note[] {
  return [
    summary.missingCostCount > 0 &&
      'Existem itens sem custo snapshot/base; lucro, margem e markup podem estar superestimados.',
    summary.catalogCostFallbackCount > 0 &&
      'Há itens sem snapshot nem movimento de estoque do lançamento; o custo foi estimado pelo cadastro atual do item.',
    summary.inventoryCostCount > 0 && stockCostNote,
    summary.belowCostCount > 0 &&
      'Existem itens vendidos abaixo do custo calculado; revise preço, desconto e custo de origem.',
    summary.unbilledAmount > 0 &&
      'Há receita lançada sem cobrança ativa; o valor aparece como não faturado/sem cobrança e não compõe o Livro Caixa.',
  ];
}

function given(notes: readonly Note[]): string[] {
  // Compares with false rather than testing for truth, which lets TypeScript narrow the result to
  // strings.
  return notes.filter((note) => note !== false);
}
