/*
 * Checks how cells are quoted and kept from running as formulas, and how tables and amounts are
 * written.
 */
import { expect, it } from 'vitest';
import { buildCsv, formatCsvAmount, formatCsvCell } from './csv.ts';

// The apostrophe goes in before the quoting. Only a minus may begin a number, so "+55..." gets one
// too.
it.each([
  { value: 'Haras; Serra "Azul"', cell: '"Haras; Serra ""Azul"""' },
  { value: '=HYPERLINK("x")', cell: '"\'=HYPERLINK(""x"")"' },
  { value: '-12,30', cell: '-12,30' },
  { value: '-Estrela', cell: "'-Estrela" },
  { value: '+5531998421177', cell: "'+5531998421177" },
  { value: '\t=1', cell: "'\t=1" },
])('writes $value as one harmless cell', ({ value, cell }) => {
  expect(formatCsvCell(value)).toBe(cell);
});

it('ends each line, the last one too', () => {
  expect(buildCsv([['a', 'b'], [formatCsvAmount(10.5)]])).toBe('\uFEFFa;b\r\n10,50\r\n');
  expect(formatCsvAmount(Number.NaN)).toBe('0,00');
});
