/*
 * Pins down what a supplier reads in the message and what the printed page must and must not
 * contain. Both tests start from anOrder, which sends raw fields through normalizePurchaseOrder,
 * so totals and a left-out unit come from the code and not from the fixture.
 */
import { expect, it } from 'vitest';
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import type { PurchaseOrder } from './order.ts';
import { buildPurchaseOrderPrintHtml } from './order-document.ts';
import { normalizePurchaseOrder } from './order-reader.ts';
import { buildSupplierMessage } from './supplier-message.ts';

const COMPANY = normalizeCompanyProfile({ tradeName: 'Haras & Cia', cnpj: '', phone: '(19) 3232-1010' });

/**
 * Flunixin is 2.5 x 20 = 50 and Gaze 10 x 18 - 5 = 175, hence the total of 225. Gaze has no unit
 * and is expected as "UN".
 */
function anOrder(): PurchaseOrder {
  return normalizePurchaseOrder({
    id: 'po-1',
    number: 'PC-2026-0310130000',
    status: 'approved',
    supplierName: 'Campo Alto',
    expectedDeliveryDate: '2026-03-20',
    items: [
      { productName: 'Flunixin', unit: 'FR', quantityOrdered: 2.5, unitCost: 20 },
      { productName: 'Gaze', quantityOrdered: 10, unitCost: 18, discountAmount: 5 },
    ],
  });
}

it('tells the supplier what is ordered, and no price where the supplier has to name it', () => {
  // Currency texts hold no-break spaces, which would never equal the ordinary ones typed below.
  const priced = buildSupplierMessage(anOrder(), COMPANY).replaceAll('\u00a0', ' ');
  expect(priced.split('\n')).toEqual([
    'Pedido de compra PC-2026-0310130000',
    'Comprador: Haras & Cia',
    'Contato comprador: (19) 3232-1010',
    'Fornecedor: Campo Alto',
    'Status: Aprovado',
    'Entrega prevista: 20/03/2026',
    'Total: R$ 225,00',
    'Itens:',
    '1. Flunixin — 2,5 FR x R$ 20,00 = R$ 50,00',
    '2. Gaze — 10 UN x R$ 18,00 - R$ 5,00 de desconto = R$ 175,00',
    'Mensagem gerada pelo Ostrel Vidoda.',
  ]);
  const open = { ...anOrder(), expectedDeliveryDate: 'a combinar' };
  expect(buildSupplierMessage(open, COMPANY, 'itemsOnly')).toMatch('Entrega prevista: a combinar');
  expect(buildSupplierMessage(open, COMPANY, 'itemsOnly')).not.toMatch(/R\$|Total/);
});

it('prints an order as it was written, whatever somebody typed into it', () => {
  const auditTrail = Array.from({ length: 12 }, (_, place) => ({ reason: `Motivo ${place + 1}.` }));
  const page = buildPurchaseOrderPrintHtml(
    normalizePurchaseOrder({ ...anOrder(), number: '</script><b>', notes: '<img src=x>', auditTrail }),
    COMPANY,
  );
  // A logo would match this pattern too, so COMPANY has to stay without one.
  expect(page).not.toMatch(/<img|<b>/);
  expect(page).toContain('Haras &amp; Cia');
  expect(page).toContain('20/03/2026');
  // Of twelve reasons the page keeps the last eight, 5 to 12, which is what slice(4) leaves.
  expect(page.match(/Motivo \d+\./g)).toEqual(auditTrail.slice(4).map(({ reason }) => reason));
});
