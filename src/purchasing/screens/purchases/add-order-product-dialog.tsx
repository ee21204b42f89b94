/*
 * Lets the operator search for a product, choose it and add it to the open order with quantity,
 * unit cost and discount. The candidates narrow in steps: active products not yet on the order,
 * those the search finds, and the first of these for the list, which also go to the suggestion
 * hook. Choosing fills in the cost at once and the suggested quantity when it arrives, unless the
 * form has moved on by then. Saving validates the form and hands a finished line to `opened`, then
 * closes the dialog.
 */
import { useMemo, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { useRecordForm } from '@/app/record-form.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { formatCurrencyBRL, formatDateBR } from '@/lib/formats.ts';
import { formatCostInput, formatNumberInput } from '@/lib/money-input.ts';
import { putNamedFirst, searchedBy } from '@/lib/search-text.ts';
import {
  EMPTY_ITEM_FORM,
  itemFormToLine,
  validatePurchaseOrderItemForm,
} from '@/purchasing/model/order-form.ts';
import {
  orderUnitOf,
  type PurchaseSuggestion,
  resolveSuggestedUnitCost,
} from '@/purchasing/model/purchase-suggestion.ts';
import { DialogForm, Fact, Facts, Field, NumberField, SearchInput } from '@/ui/index.ts';
import type { OpenPurchaseOrder } from './use-purchase-order.ts';
import { usePurchaseSuggestions } from './use-purchase-suggestions.ts';

/**
 * Applied after the search and the ordering, so a product beyond the first forty is reached by
 * typing more of its name.
 */
const SHOWN_PRODUCTS = 40;
const SEARCH_ID = 'purchase-order-product-search';

const findsProduct = searchedBy(({ name, code, ean, supplierName }: Product) => [
  name,
  code,
  ean,
  supplierName,
]);

interface AddOrderProductDialogProps {
  opened: OpenPurchaseOrder;
  onClose: () => void;
}

export function AddOrderProductDialog({ opened, onClose }: AddOrderProductDialogProps) {
  const { form, field, errors, update, setErrors } = useRecordForm({ createForm: () => EMPTY_ITEM_FORM });
  const [search, setSearch] = useState('');
  // The text a suggestion last supplied, by which `choose` tells it from a quantity of the
  // operator's own. A typed quantity that happens to be equal counts as suggested.
  const [suggestedQuantity, setSuggestedQuantity] = useState('');
  const available = useAvailableProducts(opened);
  const found = useMemo(() => available.filter(findsProduct(search)), [available, search]);
  // Only the list is cut. Validation and the chosen product use the whole of `found`, so a choice
  // that falls beyond the cut remains valid.
  const listed = useMemo(() => putNamedFirst(found, search).slice(0, SHOWN_PRODUCTS), [found, search]);
  const { suggestions, suggestFor } = usePurchaseSuggestions(listed);
  // Looked up in `available`, not in `found`, so it outlasts a change of the search. `choose`
  // needs it to know which product the quantity and discount were meant for, even when that one is
  // no longer listed.
  const pressed = available.find(({ id }) => id === form.productId);
  // Whoever types another name has let go of it: Enter ordered the serum that was chosen before.
  const chosen = found.find((product) => product === pressed);

  async function choose(product: Product): Promise<void> {
    // Pressing the same product again would otherwise put the suggested cost over one that was
    // typed.
    if (product.id === pressed?.id) return;
    const { quantityOrdered, discountAmount } = EMPTY_ITEM_FORM;
    // A hundred syringes that were suggested are no hundred bags of the serum chosen instead, nor are ten boxes ten mL.
    const isOfOther =
      form.quantityOrdered === suggestedQuantity ||
      (pressed && orderUnitOf(pressed) !== orderUnitOf(product));
    // A quantity of the operator's own is carried over when both products share an order unit.
    // With no product pressed before, it is carried over as well, unless it equals the last
    // suggestion.
    const shown = isOfOther ? quantityOrdered : form.quantityOrdered;
    const unitCost = formatCostInput(resolveSuggestedUnitCost(product));
    // The discount goes back to its empty value only when another product was pressed before; one
    // typed ahead of the first choice stays. Spreading an undefined `pressed` adds nothing.
    update({ productId: product.id, unitCost, quantityOrdered: shown, ...(pressed && { discountAmount }) });
    // Awaited after the product and cost are set, so the form answers at once. A missing
    // suggestion and a suggestion of zero both leave the quantity alone.
    const quantity = (await suggestFor(product))?.suggestedQuantity ?? 0;
    if (quantity === 0) return;
    const suggested = formatNumberInput(quantity);
    setSuggestedQuantity(suggested);
    // Uses the form as it is now, not as it was before the wait. If 3 was shown and 12 is
    // suggested, an untouched 3 becomes 12; had the operator typed 5 or pressed another product
    // meanwhile, nothing changes.
    update(({ productId, quantityOrdered }) => {
      const isUntouched = productId === product.id && quantityOrdered === shown;
      return isUntouched ? { quantityOrdered: suggested } : {};
    });
  }

  function add() {
    // Checked against `found`, the list `chosen` is taken from, so both go by the same search.
    const wrong = validatePurchaseOrderItemForm(form, found);
    // Set even when nothing is wrong, which clears the errors of an earlier try.
    setErrors(wrong);
    if (!chosen || Object.keys(wrong).length > 0) return;
    opened.addLine(itemFormToLine(form, chosen));
    onClose();
  }

  return (
    <DialogForm
      open
      size="lg"
      title="Incluir produto no pedido"
      description="Pesquise o produto, confira a sugestão automática e ajuste quantidade, custo e desconto antes de salvar."
      errors={errors}
      saveLabel="Incluir produto"
      onSave={add}
      onClose={onClose}
    >
      <Field
        className="c12"
        label="Produto"
        required
        htmlFor={SEARCH_ID}
        error={errors.productId}
        helper="Lista em ordem alfabética. Selecione um produto para carregar custo e sugestão de quantidade."
      >
        <SearchInput
          id={SEARCH_ID}
          autoFocus
          value={search}
          onChange={setSearch}
          placeholder="Pesquisar produto por nome, código, EAN ou fornecedor"
          ariaLabel="Pesquisar produto para incluir no pedido"
        />
      </Field>
      <ul className="product-choice c12" aria-label="Produtos ativos disponíveis para inclusão">
        {listed.map((product) => (
          <li key={product.id}>
            <button type="button" aria-pressed={product === chosen} onClick={() => choose(product)}>
              <b>{product.name}</b>
              <small>{describeProduct(product, suggestions.get(product.id))}</small>
            </button>
          </li>
        ))}
        {listed.length === 0 && <li>Nenhum produto ativo encontrado para a busca informada.</li>}
      </ul>
      {chosen && <ChosenProduct product={chosen} suggestion={suggestions.get(chosen.id)} />}
      <NumberField
        {...field('quantityOrdered')}
        className="c4"
        label={chosen ? `Quantidade (${orderUnitOf(chosen)})` : 'Quantidade'}
        required
      />
      <NumberField {...field('unitCost')} className="c4" label="Custo unitário" required isAmount />
      <NumberField {...field('discountAmount')} className="c4" label="Desconto" isAmount />
    </DialogForm>
  );
}

/**
 * Goes by the lines in the form, not by the stored order, so a product just added is left out
 * before the order is saved, and one just removed can be chosen again.
 */
function useAvailableProducts({ form }: OpenPurchaseOrder): readonly Product[] {
  const { records = NO_PRODUCTS } = useLiveRecords(PRODUCTS);
  const { lines } = form.form;
  return useMemo(() => {
    const ordered = new Set(lines.map(({ productId }) => productId));
    return records.filter(({ id, status }) => status === 'ATIVO' && !ordered.has(id));
  }, [records, lines]);
}

/**
 * One shared array, since a literal `[]` as the default would be new at each render and make the
 * memo above filter again each time.
 */
const NO_PRODUCTS: readonly Product[] = [];

/**
 * Parts that come out empty or false are dropped before joining, so no separator is left over. A
 * product with a supplier, no EAN and a suggestion of 0 gives two parts: the supplier and the last
 * cost.
 */
function describeProduct(product: Product, suggestion: PurchaseSuggestion | undefined): string {
  const { supplierName, ean } = product;
  const suggested = suggestion?.suggestedQuantity ?? 0;
  return [
    supplierName || 'Fornecedor não informado',
    ean && `EAN ${ean}`,
    `Último custo ${formatCurrencyBRL(resolveSuggestedUnitCost(product))}`,
    suggested > 0 && `Sugestão ${formatQuantityPtBr(suggested)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}

interface ChosenProductProps {
  product: Product;
  suggestion: PurchaseSuggestion | undefined;
}

/**
 * Shows the unit, supplier and cost from the product itself, so there is something to read while
 * the suggestion is still undefined; the figures on purchases, consumption and stock join once it
 * is there.
 */
function ChosenProduct({ product, suggestion }: ChosenProductProps) {
  const unit = orderUnitOf(product);
  return (
    <section className="c12" aria-label="Sugestão automática de compra">
      <Facts>
        <Fact label="Unidade do pedido">{unit}</Fact>
        <Fact label="Fornecedor">{product.supplierName || 'Não informado'}</Fact>
        <Fact label="Custo sugerido">{formatCurrencyBRL(resolveSuggestedUnitCost(product))}</Fact>
        {suggestion && (
          <>
            <Fact label="Sugestão">
              {formatQuantityPtBr(suggestion.suggestedQuantity)} {unit}
            </Fact>
            <Fact label="Última compra">
              {suggestion.lastPurchaseAt ? formatDateBR(suggestion.lastPurchaseAt) : 'sem compra registrada'}
            </Fact>
            <Fact label="Qtd. última compra">{formatQuantityPtBr(suggestion.lastPurchaseQuantity)}</Fact>
            <Fact label="Movimentado no período">
              {formatQuantityPtBr(suggestion.consumedQuantity)} · {suggestion.consumptionWindowLabel}
            </Fact>
            <Fact label="Média mensal">{formatQuantityPtBr(suggestion.averageMonthlyConsumption)}</Fact>
            <Fact label="Estoque disponível">{formatQuantityPtBr(suggestion.availableStock)}</Fact>
            <Fact label="Compras em aberto">{formatQuantityPtBr(suggestion.openPurchaseQuantity)}</Fact>
          </>
        )}
      </Facts>
    </section>
  );
}
