import type { PurchaseDocument } from './document.ts';

/** An NF-e's key can be entered only once. */
export const REVERSED_NFE_IS_TYPED = 'Uma NF-e estornada só entra de novo pela entrada manual.';

export function describeEndedInvoice({
  origin,
  status,
}: Pick<PurchaseDocument, 'origin' | 'status'>): string {
  const ended = status === 'CANCELADO' ? 'cancelada' : 'estornada';
  return origin === 'xml_nfe'
    ? `Esta NF-e foi ${ended}. Para lançá-la de novo, use a entrada manual.`
    : `Esta entrada foi ${ended}. Para lançá-la de novo, prepare-a com outro número interno.`;
}

/** For lines that can't be corrected where they are: other products, or more of them. */
export function describePostedStock({ origin }: Pick<PurchaseDocument, 'origin'>): string {
  const advice =
    'O documento já impactou estoque e os itens operacionais foram alterados. Execute estorno compensatório antes do reprocessamento.';
  return origin === 'xml_nfe' ? `${advice} ${REVERSED_NFE_IS_TYPED}` : advice;
}
