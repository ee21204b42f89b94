/*
 * Turns a purchase order into a complete HTML page that can be printed or saved.
 * buildPurchaseOrderPrintHtml puts the sections together in reading order, and each write function
 * returns Markup for its own part, with the tables sharing writeTable. Values go in through the
 * html tag, which escapes plain text, while ownMarkup lets the page's own styles and embedded JSON
 * through as they are. Amounts and totals are printed as the order holds them; nothing is
 * recalculated or stored here.
 */
import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { formatCurrencyBRL, formatDateTimeBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { html, type Markup, ownMarkup } from '@/lib/markup.ts';
import { imageAddressOf } from '@/lib/stored-image.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { embedJsonForScript } from '@/printing/model/artifact-manifest.ts';
import { buildPrintWaitScript } from '@/printing/model/print-when-ready.ts';
import type { PurchaseOrder, PurchaseOrderAuditEntry, PurchaseOrderItem } from './order.ts';
import { PURCHASE_ORDER_PRINT_STYLES } from './order-print-styles.ts';
import { PURCHASE_ORDER_STATUS_LABELS } from './order-status.ts';
import {
  buildPurchaseOrderDocumentName,
  buyerContacts,
  buyerName,
  formatDeliveryDate,
  formatOrderedQuantity,
} from './order-texts.ts';
import { describeAuditEntry } from './order-trail.ts';

/**
 * Counted from the end of the trail: of twelve entries, the fifth to the twelfth are printed.
 */
const PRINTED_AUDIT_ENTRIES = 8;

/** For programs that read the saved file. The order of the members is part of the format. */
interface PurchaseOrderPrintManifest {
  schemaVersion: 1;
  documentKind: 'purchase-order';
  documentId: string;
  number: string;
  /**
   * The same moment that the header prints, so the embedded data and the visible page agree.
   */
  emittedAt: string;
  source: 'compras';
}

/** A document of its own, which opens the print dialogue by itself. */
export function buildPurchaseOrderPrintHtml(
  order: PurchaseOrder,
  company: CompanyProfile,
  emittedAt = new Date().toISOString(),
): string {
  // One name serves as the page's title and goes to the print script as well, so change it here
  // for both.
  const title = buildPurchaseOrderDocumentName(order);
  const manifest: PurchaseOrderPrintManifest = {
    schemaVersion: 1,
    documentKind: 'purchase-order',
    documentId: order.id,
    number: order.number,
    emittedAt,
    source: 'compras',
  };
  // The number and id come from data, so a text such as "</script>" may stand in them. Entities
  // aren't decoded inside a script element, which is why the JSON is written by embedJsonForScript
  // and then passed through ownMarkup: the usual escaping would leave it unreadable to a JSON
  // parser.
  return `<!doctype html>${html`<html lang="pt-BR">
<head>
<meta charset="utf-8">
<title>${title}</title>
<style>${ownMarkup(PURCHASE_ORDER_PRINT_STYLES)}</style>
<script type="application/json" id="ost-purchase-order-print-manifest">${ownMarkup(embedJsonForScript(manifest))}</script>
</head>
<body>
${writeHeader(order, company, emittedAt)}
${writeFacts(order)}
${writeItems(order)}
${writeRecommendations(order.items)}
${writeAudit(order.auditTrail)}
<footer><span>Documento gerado pelo módulo Compras. XML/NF-e permanece em fluxo independente.</span><span>${order.id}</span></footer>
${buildPrintWaitScript(title)}
</body>
</html>`}`;
}

function writeHeader(order: PurchaseOrder, company: CompanyProfile, emittedAt: string): Markup {
  // logoB only steps in where logoA is null or undefined. Without an address from imageAddressOf,
  // no img element is written.
  const logo = imageAddressOf(company.logoA ?? company.logoB);
  const { street, streetNumber, district, city, stateCode } = company;
  return html`<header>
<div>
${logo && html`<img class="logo" src="${logo}" alt="Identidade visual">`}
<p><strong>${buyerName(company)}</strong></p>
<p>CNPJ ${shown(company.cnpj)}</p>
<p>${joinPresent([street, streetNumber, district, city, stateCode])}</p>
<p>${buyerContacts(company)}</p>
</div>
<div>
<h1>Pedido de compra</h1>
<p><strong>${shown(order.number)}</strong></p>
<p>Emitido em ${formatDateTimeBR(emittedAt)}</p>
<p class="pill">${PURCHASE_ORDER_STATUS_LABELS[order.status]}</p>
</div>
</header>`;
}

function writeFacts(order: PurchaseOrder): Markup {
  // The rows print in this order. A term of 0 still reads "0 dia(s)", while a blank text becomes
  // MISSING_VALUE through shown.
  const facts = [
    ['Fornecedor', order.supplierName],
    ['Documento fornecedor', order.supplierDocumentDigits],
    ['Entrega prevista', formatDeliveryDate(order.expectedDeliveryDate)],
    ['Prazo de pagamento', `${order.paymentTermDays} dia(s)`],
    ['Origem', order.source],
    ['Correlação', order.correlationId],
  ] as const;
  const { notes, internalNotes } = order;
  // Unlike the facts, blank notes leave no trace: the trimmed text is empty, and so the whole
  // paragraph falls away.
  return html`<section>
<h2>Dados do pedido</h2>
<dl class="facts">${facts.map(([label, text]) => html`<div><dt>${label}</dt><dd>${shown(text)}</dd></div>`)}</dl>
${notes.trim() && html`<p class="notes"><strong>Observações:</strong> ${notes.trim()}</p>`}
${internalNotes.trim() && html`<p class="notes"><strong>Observações internas:</strong> ${internalNotes.trim()}</p>`}
</section>`;
}

function writeItems({ items, subtotalAmount, discountAmount, totalAmount }: PurchaseOrder): Markup {
  // The keys are the printed labels, and Object.entries keeps their order, so moving a member
  // moves its row.
  const totals = { Subtotal: subtotalAmount, Descontos: discountAmount, Total: totalAmount };
  return html`<section>
<h2>Itens</h2>
${writeTable(['#', 'Produto', 'Un.', 'Qtd.', 'Receb.', 'Custo', 'Desc.', 'Total'], items.map(writeItem), 'Nenhum item registrado.')}
<table class="totals" aria-label="Totais do pedido"><tbody>${Object.entries(totals).map(
    ([label, amount]) => html`<tr><th>${label}</th><td class="number">${formatCurrencyBRL(amount)}</td></tr>`,
  )}</tbody></table>
</section>`;
}

/**
 * Called by map, so place counts from 0 and the first line prints as 1.
 */
function writeItem(item: PurchaseOrderItem, place: number): Markup {
  // The clinic's own code comes first, then the supplier's; with neither, the small print still
  // shows MISSING_VALUE.
  const code = firstNonBlankText(item.productCode, item.supplierItemCode, MISSING_VALUE);
  const notes = item.notes.trim();
  // These five must stay in the order of the titles from "Qtd." to "Total" in writeItems, since
  // cells and titles are matched by position alone.
  const figures = [
    ...[item.quantityOrdered, item.quantityReceived].map(formatOrderedQuantity),
    ...[item.unitCost, item.discountAmount, item.totalAmount].map(formatCurrencyBRL),
  ];
  return html`<tr>
<td>${place + 1}</td>
<td><strong>${shown(item.productName)}</strong><small>${code}</small>${notes && html`<small>Obs.: ${notes}</small>`}</td>
<td>${shown(item.unit)}</td>
${figures.map((figure) => html`<td class="number">${figure}</td>`)}
</tr>`;
}

/**
 * Lines without a snapshot are skipped, and when no line has one the section with its heading is
 * left out, so an order typed by hand prints no empty table. The seven cells follow the order of
 * the titles below.
 */
function writeRecommendations(items: readonly PurchaseOrderItem[]): Markup | null {
  const rows = items.flatMap(({ productName, recommendationSnapshot: snapshot }) =>
    snapshot
      ? [
          html`<tr>
<td>${shown(productName)}</td>
<td class="number">${formatOrderedQuantity(snapshot.availableStock)}</td>
<td class="number">${formatOrderedQuantity(snapshot.averageDailyDemand)}/dia</td>
<td class="number">${snapshot.leadTimeDays}d</td>
<td class="number">${formatOrderedQuantity(snapshot.safetyStockQuantity)}</td>
<td class="number">${formatOrderedQuantity(snapshot.suggestedQuantity)}</td>
<td>${shown(snapshot.reason)}</td>
</tr>`,
        ]
      : [],
  );
  if (rows.length === 0) return null;
  const titles = ['Produto', 'Disponível', 'Consumo', 'Lead time', 'Segurança', 'Sugerido', 'Motivo'];
  return html`<section><h2>Memória da recomendação</h2>${writeTable(titles, rows)}</section>`;
}

function writeAudit(trail: readonly PurchaseOrderAuditEntry[]): Markup {
  // A trail of fewer than eight entries is taken whole, and an empty one gives no rows, for which
  // a sentence is printed below in place of a table.
  const entries = trail.slice(-PRINTED_AUDIT_ENTRIES).map(describeAuditEntry);
  const titles = ['Data/hora', 'Evento', 'Campo', 'Antes', 'Depois', 'Usuário', 'Motivo'];
  const rows = entries.map(
    ({ time, event, field, before, after, actor, reason }) =>
      html`<tr>${[time, event, field, before, after, actor, reason].map((text) => html`<td>${text}</td>`)}</tr>`,
  );
  return html`<section>
<h2>Auditoria resumida</h2>
${rows.length > 0 ? writeTable(titles, rows) : html`<p class="muted">Sem eventos de auditoria registrados.</p>`}
</section>`;
}

/**
 * With no rows, one cell spans all columns and holds the text in empty. Only writeItems passes
 * that text, because the other two callers don't get here without rows.
 */
function writeTable(titles: readonly string[], rows: readonly Markup[], empty = ''): Markup {
  return html`<table>
<thead><tr>${titles.map((title) => html`<th>${title}</th>`)}</tr></thead>
<tbody>${rows.length > 0 ? rows : html`<tr><td class="muted" colspan="${titles.length}">${empty}</td></tr>`}</tbody>
</table>`;
}

/**
 * Returns plain text, not Markup, so that the html tag still escapes what comes out.
 */
function shown(text: string): string {
  return text.trim() || MISSING_VALUE;
}
