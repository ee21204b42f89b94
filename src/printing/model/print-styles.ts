/**
 * The look of visits and dossiers on paper. A margin of the page at its top would bring the browser's own header,
 * and an inner margin counts once for the whole text: so the body repeats its own on every sheet, and only the
 * page counter has a place in the page's margin.
 */
export const PRINT_DOCUMENT_CSS = `
@page {
  size: A4 portrait;
  margin: 0 0 10mm;
  @bottom-center {
    content: "Página " counter(page) " de " counter(pages);
    font: 8pt Arial, sans-serif;
    color: #444;
    vertical-align: top;
  }
}
* { box-sizing: border-box; }
html { margin: 0; }
body {
  margin: 0;
  padding: 15mm 12mm 8mm;
  -webkit-box-decoration-break: clone;
  box-decoration-break: clone;
  background: #fff;
  color: #000;
  font: 12px/1.4 Arial, sans-serif;
  overflow-wrap: anywhere;
  -webkit-print-color-adjust: exact;
  print-color-adjust: exact;
}
p { margin: 0; orphans: 2; widows: 2; }
h1, h2, h3, h4 { margin: 0; break-after: avoid; }
h1 { font-size: 17px; line-height: 1.2; }
h2 {
  margin-bottom: 6px;
  padding-bottom: 3px;
  border-bottom: 1.5px solid #000;
  font-size: 13px;
  letter-spacing: 0.04em;
  text-transform: uppercase;
}
h3 { margin: 8px 0 4px; font-size: 12px; }
h4 { margin: 6px 0 2px; font-size: 11px; }
table { width: 100%; border-collapse: collapse; }
thead { display: table-header-group; }
tr { break-inside: avoid; }
th, td { padding: 3px 6px; text-align: left; vertical-align: top; }
.print-section { margin-top: 14px; }
.print-num { text-align: right; white-space: nowrap; }
.print-muted { color: #555; }
.print-discount { color: #b00020; font-weight: bold; }
.print-credit { color: #0b4fa8; font-weight: bold; }
.print-hr-heavy { margin: 8px 0 0; border: 0; border-top: 2px solid #000; }
.print-hr-light { margin: 10px 0; border: 0; border-top: 1px dashed #999; }

.print-institutional-header { display: grid; grid-template-columns: 1.35fr minmax(220px, 0.65fr); gap: 16px; font-size: 11px; break-inside: avoid; }
.print-brand { display: flex; gap: 12px; align-items: flex-start; }
.print-logo { flex: none; max-width: 150px; max-height: 58px; object-fit: contain; }
.print-company-name { font-size: 15px; font-weight: bold; }
.print-document-identity { padding-left: 12px; border-left: 1px solid #999; text-align: right; }
.print-document-responsible { margin-top: 6px; }

.print-compact-document-title { display: flex; flex-wrap: wrap; gap: 2px 12px; align-items: baseline; padding: 5px 0; border-top: 2px solid #000; border-bottom: 1px solid #000; break-after: avoid; }
.print-compact-document-title strong { font-size: 12px; text-transform: uppercase; }
.print-compact-document-title span { font-size: 10.5px; }

.print-info-grid { display: grid; grid-template-columns: 1fr 1fr; gap: 3px 22mm; margin: 0; }
.print-info-grid > div { display: grid; grid-template-columns: minmax(30mm, auto) 1fr; gap: 6px; break-inside: avoid; }
.print-info-grid dt { font-weight: bold; }
.print-info-grid dd { margin: 0; }
.print-info-table th { width: 42mm; }
.print-info-table th, .print-info-table td { border-bottom: 1px solid #ddd; }
.print-clinical-field p { white-space: pre-wrap; }

.print-items-table { font-size: 11px; }
.print-items-table th, .print-items-table td { border: 1px solid #999; }
.print-items-table th { background: #f0f0f0; }
.print-financial-table { width: 280px; margin-left: auto; }
.print-financial-table th { font-weight: normal; }
.print-total-row > * { border-top: 1.5px solid #000; font-size: 14px; font-weight: bold !important; }
.print-owner-split, .print-closing-block, .print-signature-section, .print-attachment-fallback, .print-footer { break-inside: avoid; }
.print-signature-section { margin: 5mm 0 3mm; text-align: center; }
.print-signature-image { display: block; max-width: 85mm; max-height: 28mm; margin: 0 auto; }
.print-signature-line { width: 180px; height: 12mm; margin: 0 auto 4px; border-bottom: 1px solid #000; }

.print-attachment-item { margin-bottom: 10px; }
.print-attachment-meta { margin-bottom: 4px; color: #444; font-size: 10.5px; break-after: avoid; }
.print-attachment-meta span { display: block; }
.print-attachment-img, .print-pdf-page { display: block; width: 100%; max-height: 235mm; object-fit: contain; object-position: top; break-inside: avoid; }
.print-pdf-sheet { break-inside: avoid; }
.print-pdf-sheet + .print-pdf-sheet, .print-pdf-attachment + .print-pdf-attachment { break-before: page; }
/* Its title and facts need room, too: a higher picture would move on and leave them on a page alone. */
.print-pdf-sheet:first-child .print-pdf-page { max-height: 205mm; }
.print-pdf-preview { display: block; max-height: 200px; }
.print-attachment-fallback { margin-bottom: 10px; padding: 8px; border: 1px solid #bbb; background: #f6f6f6; }

.print-footer { margin-top: 6mm; padding-top: 4px; border-top: 1px solid #999; color: #555; font-size: 8.5px; }
.print-footer__custom-text { margin-bottom: 3px; font-style: italic; text-align: center; }
.print-footer__trace-row { display: flex; justify-content: space-between; gap: 12px; }
`;
