/*
 * Moves a quantity of one product from one stock location to another. The form keeps the quantity
 * as text; each render parses it, compares it with what the source holds and decides whether
 * saving is enabled. On saving, the use case gets the parsed number, and only a successful
 * transfer shows the toast and closes the dialog.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { DEFAULT_STOCK_LOCATION_ID } from '@/catalog/model/locations.ts';
import { formatQuantityPtBr, STOCK_QUANTITY_EPSILON } from '@/catalog/model/quantity.ts';
import type { StockPlace } from '@/catalog/model/stock-places.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { showToast } from '@/ui/index.ts';
import { stockUnitOf } from './products-table.tsx';
import { useStockPlaces } from './use-stock-places.ts';
import type { StockDialogProps } from './write-off-dialog.tsx';

/**
 * The empty destination matches the "Selecione o destino" option, so a destination has to be
 * chosen.
 */
const NOTHING_CHOSEN = { fromLocationId: DEFAULT_STOCK_LOCATION_ID, toLocationId: '', quantity: '' };

export function TransferDialog({ product, user, onClose }: StockDialogProps) {
  const places = useStockPlaces(product);
  const transferForm = useRecordForm({ createForm: () => NOTHING_CHOSEN });
  const { form, field, saving, save } = transferForm;
  const quantity = parseMoneyInput(form.quantity);
  // A source that is not among the places counts as holding 0, which blocks the transfer.
  const available = places.find(({ id }) => id === form.fromLocationId)?.quantity ?? 0;
  // The tolerance absorbs floating-point remainders: 1 - 0.9 leaves 0.09999999999999998, which a
  // strict comparison would find too little for 0.1.
  const isPossible = quantity > 0 && quantity <= available + STOCK_QUANTITY_EPSILON;
  const unit = stockUnitOf(product);
  // Inactive places are excluded as destinations only, so stock can still be moved out of them.
  const destinations = places.filter(({ id, isActive }) => isActive && id !== form.fromLocationId);
  // Changing the source to the chosen destination takes it off this list, so saving is disabled
  // although toLocationId still holds the id.
  const hasDestination = destinations.some(({ id }) => id === form.toLocationId);

  async function transfer(): Promise<void> {
    // `quantity` must come after the spread, or the typed text in form.quantity would replace the
    // number.
    const saved = await save(
      () => catalogUseCases.transferStock.execute({ ...form, productId: product.id, quantity, user }),
      'Falha ao transferir estoque.',
    );
    if (!saved) return;
    const amount = `${formatQuantityPtBr(quantity)} ${unit}`;
    showToast(`Transferência registrada: ${amount} de ${product.name}.`, 'success');
    onClose();
  }

  return (
    <FormDialog
      form={transferForm}
      title={`Transferir estoque — ${product.name}`}
      description="Move estoque entre locais por FEFO, preservando lote e validade. O total do produto não muda — só onde ele está."
      saveLabel={saving ? 'Transferindo...' : 'Transferir'}
      saveDisabled={!isPossible || !hasDestination}
      onSave={transfer}
      onClose={onClose}
    >
      <CodeSelect
        {...field('fromLocationId')}
        className="c12"
        label="De (origem)"
        labels={namePlaces(places)}
        helper={
          <>
            Disponível na origem: <b>{`${formatQuantityPtBr(available)} ${unit}`}</b>
          </>
        }
      />
      <CodeSelect
        {...field('toLocationId')}
        className="c12"
        label="Para (destino)"
        labels={{ '': 'Selecione o destino', ...namePlaces(destinations) }}
      />
      <TextField
        {...field('quantity')}
        id="transfer-quantity"
        className="c12"
        label="Quantidade a transferir"
        inputMode="decimal"
        error={
          form.quantity.trim() && !isPossible
            ? 'Quantidade inválida ou acima do disponível na origem.'
            : undefined
        }
      />
    </FormDialog>
  );
}

/**
 * Keyed by id, so two places with the same name remain separate options.
 */
function namePlaces(places: readonly StockPlace[]): Record<string, string> {
  return Object.fromEntries(places.map(({ id, name, kind }) => [id, kind ? `${name} — ${kind}` : name]));
}
