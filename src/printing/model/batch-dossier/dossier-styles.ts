/** What the dossier adds to the look of its visits. */
export const DOSSIER_CSS = `
.batch-cover { margin-top: 0; break-after: page; }
.batch-status-stamp { margin: 10px 0; padding: 8px; border: 3px solid #8b0000; color: #8b0000; font-size: 20px; font-weight: bold; text-align: center; text-transform: uppercase; }
.batch-status-stamp p { font-size: 11px; font-weight: normal; text-transform: none; }
.batch-cover__summary-grid, .batch-installment-grid { display: grid; grid-template-columns: 1fr 1fr; gap: 8px; }
.batch-cover__summary-grid { margin: 12px 0; }
.batch-summary-card, .batch-installment-card { padding: 8px 10px; border: 1px solid #999; border-radius: 4px; break-inside: avoid; }
.batch-summary-card h3 { margin: 0 0 2px; color: #444; font-size: 10px; text-transform: uppercase; }
.batch-summary-card > strong { font-size: 15px; }
.batch-summary-card p { font-size: 10.5px; }
.batch-summary-card--primary { border-color: #000; }
.batch-installment-card { display: grid; grid-template-columns: auto 1fr; gap: 2px 8px; font-size: 11px; }
.batch-installment-card .print-num { white-space: normal; }
.batch-document-control { padding: 8px 10px; border: 1px solid #ccc; background: #f6f6f6; font-size: 10.5px; break-inside: avoid; }
.batch-data-quality-warning { margin: 8px 0; padding: 6px 10px; border: 1px solid #c77700; background: #fff4dc; color: #6b4000; break-inside: avoid; }
.batch-cover__installments, .batch-index { margin-top: 14px; }
.batch-section-heading { display: flex; justify-content: space-between; align-items: baseline; gap: 12px; margin-bottom: 6px; border-bottom: 1.5px solid #000; break-after: avoid; }
.batch-section-heading h2 { margin: 0; border: 0; }
/* Short visits share a page; one that fits on a page isn't split. */
.batch-encounter-document { margin-bottom: 18px; break-inside: avoid; }
.batch-encounter-document .print-institutional-header { display: none; }
.batch-encounter-title { break-inside: avoid; }
.batch-encounter-title--warning { background: #fff4dc; color: #6b4000; }
.batch-final-summary { break-before: page; margin-top: 0; }
.batch-financial-table { width: 380px; }
.batch-financial-table td { text-align: right; }
.batch-document-manifest { break-inside: avoid; font-size: 10.5px; }
.batch-document-manifest th { width: 72mm; }
`;
