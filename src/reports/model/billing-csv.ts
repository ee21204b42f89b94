/*
 * Turns a finished management report into the text of a CSV file. The blocks for totals, revenue
 * by type, cash book and items are put one under the other, parted by empty lines, and handed to
 * buildCsv as plain cells; no totals are worked out and nothing is quoted here. Money goes through
 * formatCsvAmount and carries no currency sign, as the headings name the unit.
 */
import { type CompanyProfile, nameCompany } from '@/admin/model/company-profile.ts';
import { buildCsv, formatCsvAmount } from '@/lib/csv.ts';
import { CASH_SOURCE_LABELS } from './cash-book.ts';
import type { DayRange } from './day-keys.ts';
import { formatDay, formatMoment, formatPeriod } from './figure-texts.ts';
import { BASIS_LABELS, ITEM_TYPE_LABELS, type ManagementReport } from './report.ts';

type Line = readonly string[];

const EMPTY_LINE: Line = [];

/** The report for the accountant's spreadsheet, whole whatever the screen shows of it. */
export function buildBillingCsv(
  report: ManagementReport,
  company: CompanyProfile,
  exportedAt = new Date().toISOString(),
): string {
  const { period } = report;
  // The CNPJ line is there only if the company has one, so the lines below it have no fixed
  // position.
  return buildCsv([
    ['Relatório de Faturamento'],
    ['Empresa', nameCompany(company)],
    ...(company.cnpj ? [['CNPJ', company.cnpj]] : []),
    ['Período', formatPeriod(period, 'a')],
    ['Regime', BASIS_LABELS[period.basis]],
    ['Gerado em', formatMoment(exportedAt)],
    EMPTY_LINE,
    ...listTotals(report),
    EMPTY_LINE,
    ...listByType(report),
    EMPTY_LINE,
    ...listCashBook(report),
    EMPTY_LINE,
    ...listItems(report),
  ]);
}

/**
 * Takes the day keys as they are, since the slashes of a formatted day would not do in a file
 * name: faturamento_2026-03-01_a_2026-03-31.csv.
 */
export function billingCsvFileName({ startDate, endDate }: DayRange): string {
  return `faturamento_${startDate}_a_${endDate}.csv`;
}

function listTotals({ summary }: ManagementReport): Line[] {
  // The number of sales is a count and stays whole: formatCsvAmount would write 1 as 1,00.
  return [
    ['TOTAIS DO PERÍODO'],
    ['Indicador', 'Valor (R$)'],
    ['Receita bruta', formatCsvAmount(summary.grossRevenue)],
    ['Descontos', formatCsvAmount(summary.discountAmount)],
    ['Receita líquida', formatCsvAmount(summary.netRevenue)],
    ['Custo', formatCsvAmount(summary.costAmount)],
    ['Lucro bruto', formatCsvAmount(summary.grossProfit)],
    ['Margem (%)', formatCsvAmount(summary.marginPercent)],
    ['Recebido no período', formatCsvAmount(summary.receivedAmount)],
    ['Faturado em aberto', formatCsvAmount(summary.openReceivableAmount)],
    ['Sem cobrança', formatCsvAmount(summary.unbilledAmount)],
    ['Nº de vendas', String(summary.salesCount)],
    ['Ticket médio', formatCsvAmount(summary.averageTicket)],
  ];
}

function listByType({ summary }: ManagementReport): Line[] {
  return [
    ['RECEITA POR TIPO'],
    ['Tipo', 'Receita líquida (R$)', 'Lucro (R$)'],
    ...listRevenueByType(summary).map(({ label, revenue, profit }) => [
      label,
      formatCsvAmount(revenue),
      formatCsvAmount(profit),
    ]),
  ];
}

/** Kilometres have no cost. */
export function listRevenueByType(summary: ManagementReport['summary']) {
  const { travelRevenue } = summary;
  // Plain numbers, because the spreadsheet and the printed page share these lines and each formats
  // them in its own way.
  return [
    { label: ITEM_TYPE_LABELS.product, revenue: summary.productRevenue, profit: summary.productProfit },
    { label: ITEM_TYPE_LABELS.service, revenue: summary.serviceRevenue, profit: summary.serviceProfit },
    { label: ITEM_TYPE_LABELS.exam, revenue: summary.examRevenue, profit: summary.examProfit },
    { label: 'Deslocamento (km)', revenue: travelRevenue, profit: travelRevenue },
  ];
}

function listCashBook({ cashBook: { summary, entries } }: ManagementReport): Line[] {
  // Written whatever basis the period has; the heading names the cash basis itself.
  return [
    ['LIVRO CAIXA (REGIME DE CAIXA)'],
    ['Saldo inicial', formatCsvAmount(summary.openingBalance)],
    ['Entradas', formatCsvAmount(summary.totalInflow)],
    ['Saídas', formatCsvAmount(summary.totalOutflow)],
    ['Fluxo líquido', formatCsvAmount(summary.netCashFlow)],
    ['Saldo final', formatCsvAmount(summary.closingBalance)],
    EMPTY_LINE,
    ['LANÇAMENTOS DO LIVRO CAIXA'],
    [
      'Data',
      'Tipo',
      'Contraparte',
      'Origem',
      'Documento',
      'Forma',
      'Entrada (R$)',
      'Saída (R$)',
      'Saldo (R$)',
    ],
    ...entries.map((entry) => {
      const amount = formatCsvAmount(entry.amount);
      // There is one amount, and the direction picks its column: 1234.5 coming in gives 1234,50
      // and an empty outflow cell. Whatever is not 'in' is written as an outflow.
      const isInflow = entry.direction === 'in';
      return [
        formatDay(entry.dateKey),
        isInflow ? 'Entrada' : 'Saída',
        entry.counterpartyName,
        CASH_SOURCE_LABELS[entry.sourceType],
        entry.sourceDocument,
        entry.paymentMethod,
        isInflow ? amount : '',
        isInflow ? '' : amount,
        formatCsvAmount(entry.runningBalance),
      ];
    }),
  ];
}

function listItems({ rows }: ManagementReport): Line[] {
  // The five figures keep the order of the last five headings. The inner map also passes an index
  // to formatCsvAmount, so an optional second parameter there would change these cells.
  return [
    ['DETALHAMENTO POR ITEM'],
    ['Tipo', 'Item', 'Código', 'Qtd', 'Receita líquida (R$)', 'Custo total (R$)', 'Lucro (R$)', 'Margem (%)'],
    ...rows.map((row) => [
      ITEM_TYPE_LABELS[row.itemType],
      row.itemName,
      row.itemCode,
      ...[row.quantity, row.netRevenue, row.costAmount, row.grossProfit, row.marginPercent].map(
        formatCsvAmount,
      ),
    ]),
  ];
}
