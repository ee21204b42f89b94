/**
 * Styles the printed purchase order for A4 portrait. Long tables may run over several pages: the
 * header group repeats the column titles, while rows, fact boxes and the totals avoid being split,
 * and a heading stays with what follows it. Long unbroken text wraps instead of leaving the sheet,
 * but column titles and numbers keep to one line. Line breaks typed in the notes are kept. The
 * markup's order matters, because the header's last child is right-aligned and the last totals row
 * is bold.
 */
export const PURCHASE_ORDER_PRINT_STYLES = `
@page { size: A4 portrait; margin: 12mm; }
* { box-sizing: border-box; }
body { margin: 0; color: #111; font: 11px/1.4 Arial, sans-serif; overflow-wrap: anywhere; }
p { margin: 0; }
h1 { margin: 0 0 4px; font-size: 17px; text-transform: uppercase; }
h2 { margin: 14px 0 6px; padding-bottom: 3px; border-bottom: 1px solid #111; font-size: 11px; text-transform: uppercase; break-after: avoid; }
header { display: grid; grid-template-columns: 2fr 1fr; gap: 16px; padding-bottom: 10px; border-bottom: 2px solid #111; }
header > :last-child { text-align: right; }
.logo { display: block; max-width: 132px; max-height: 58px; margin-bottom: 6px; object-fit: contain; }
.pill { display: inline-block; margin-top: 4px; padding: 1px 8px; border: 1px solid #111; border-radius: 9px; }
.facts { display: grid; grid-template-columns: repeat(3, 1fr); gap: 6px; margin: 0 0 8px; }
.facts > div { padding: 4px 6px; border: 1px solid #bbb; break-inside: avoid; }
.facts dt { color: #555; font-size: 9px; }
.facts dd { margin: 0; }
.notes { white-space: pre-wrap; }
table { width: 100%; border-collapse: collapse; }
thead { display: table-header-group; }
tr { break-inside: avoid; }
th, td { padding: 3px 5px; border: 1px solid #bbb; text-align: left; vertical-align: top; }
th { background: #f0f0f0; white-space: nowrap; }
.number { text-align: right; white-space: nowrap; }
small, .muted, footer { color: #555; }
td small { display: block; }
.totals { width: 260px; margin: 8px 0 0 auto; break-inside: avoid; }
.totals tr:last-child > * { font-weight: bold; }
footer { display: flex; justify-content: space-between; gap: 12px; margin-top: 16px; padding-top: 4px; border-top: 1px solid #bbb; font-size: 9px; }
`;
