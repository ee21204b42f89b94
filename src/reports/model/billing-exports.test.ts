/*
 * Checks both exports of one small report by cash: a visit, its charge and a single payment of
 * 1234.50. The names in it hold a semicolon, a tag and a formula, which the spreadsheet and the
 * page have to carry as mere text.
 */
import { aCharge, anEncounter, anEncounterItem, aPayment } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import { billingCsvFileName, buildBillingCsv } from './billing-csv.ts';
import { buildBillingPrintHtml } from './billing-document.ts';
import { buildManagementReport } from './management-report.ts';

const report = buildManagementReport({
  period: { startDate: '2026-03-01', endDate: '2026-03-31', basis: 'cash' },
  encounters: [anEncounter({ id: 'visit', encounterDate: '2026-03-10', encounterNumber: 'ATD-2026-00007' })],
  encounterItems: [
    anEncounterItem({ encounterId: 'visit', unitPrice: 1234.5, catalogItemName: 'Sutura; <b>' }),
  ],
  charges: [aCharge({ id: 'charge', encounterId: 'visit', total: 1234.5, clientName: '=HYPERLINK("x")' })],
  payments: [aPayment({ amount: 1234.5, receivedAt: '2026-03-12' })],
  products: [],
  services: [],
  exams: [],
});
const company = normalizeCompanyProfile({ tradeName: 'Potro & Cia', city: 'Itu' });

it('writes the billing for a spreadsheet', () => {
  // A fixed moment keeps the output repeatable; noon UTC has to show as 09:00, three hours behind.
  const csv = buildBillingCsv(report, company, '2026-04-01T12:00:00.000Z');
  const lines = csv.split('\r\n');
  expect(
    csv.startsWith('\uFEFFRelatório de Faturamento\r\nEmpresa;Potro & Cia\r\nPeríodo;01/03/2026 a '),
  ).toBe(true);
  expect(lines).toContain('Gerado em;01/04/2026 09:00');
  expect(lines).toContain('Receita líquida;1234,50');
  expect(lines).toContain('Nº de vendas;1');
  // Dated by the payment on 12 March, not by the visit on the 10th. The leading equals sign gets
  // an apostrophe, inner quotes are doubled, and the empty cell between the amounts is the
  // outflow.
  expect(lines).toContain(
    `12/03/2026;Entrada;"'=HYPERLINK(""x"")";Recebimento;ATD-2026-00007;pix;1234,50;;1234,50`,
  );
  expect(lines).toContain('Serviço;"Sutura; <b>";SRV-001;1,00;1234,50;0,00;1234,50;100,00');
  expect(billingCsvFileName(report.period)).toBe('faturamento_2026-03-01_a_2026-03-31.csv');
});

it('prints the billing without running anything that a record holds', () => {
  const page = buildBillingPrintHtml(report, company);
  expect(page).toContain('Detalhamento por item (por caixa)');
  expect(page).toContain('Potro &amp; Cia');
  expect(page).toContain('Sutura; &lt;b&gt;');
  expect(page).not.toContain('Itu');
  // Only the entries are taken out, on a copy, so that the table falls back on its line for no
  // rows.
  const empty = { ...report, cashBook: { ...report.cashBook, entries: [] } };
  expect(buildBillingPrintHtml(empty, company)).toContain('Nenhum lançamento de caixa no período');
});
