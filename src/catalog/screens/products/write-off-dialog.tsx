/*
 * Shows the dialog that takes goods out of a product's stock for a stated reason. The form holds
 * texts and codes; the quantity is parsed from it on each render and serves the save button, the
 * use case and the closing message alike. Choosing a place narrows the lots on offer, and a chosen
 * lot that is missing there is dropped. The dialog closes once the write-off has been saved.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { FormDialog } from '@/app/form-dialog.tsx';
import { useRecordForm } from '@/app/record-form.ts';
import { sumLotsByNumber } from '@/catalog/model/batch-quantities.ts';
import { isExpired } from '@/catalog/model/fefo.ts';
import { resolveBatchLocationId } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { formatQuantityPtBr } from '@/catalog/model/quantity.ts';
import type { ProductBatch } from '@/catalog/model/stock-types.ts';
import { WRITE_OFF_REASON_LABELS, type WriteOffReason } from '@/catalog/model/stock-vocabulary.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import type { ActingUser } from '@/identity/model/user.ts';
import { todayLocalDate } from '@/lib/dates.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { StatusMark, showToast } from '@/ui/index.ts';
import { stockUnitOf } from './products-table.tsx';
import { useStockPlaces } from './use-stock-places.ts';

export interface StockDialogProps {
  product: Product;
  user: ActingUser;
  onClose: () => void;
}

/**
 * An empty locationId stands for all places and an empty batchNumber for FEFO, so the untouched
 * form names neither a place nor a lot. The cast widens the reason to the full type; without it
 * the form could hold nothing but 'expiry'.
 */
const NOTHING_CHOSEN = {
  reasonCode: 'expiry' as WriteOffReason,
  quantity: '',
  locationId: '',
  batchNumber: '',
  note: '',
};

export function WriteOffDialog({ product, user, onClose }: StockDialogProps) {
  const places = useStockPlaces(product);
  const writeOffForm = useRecordForm({ createForm: () => NOTHING_CHOSEN });
  const { form, field, saving, save, update } = writeOffForm;
  // While this is zero or below, the save button stays disabled.
  const quantity = parseMoneyInput(form.quantity);
  const unit = stockUnitOf(product);
  // Lots with nothing left, or with a negative balance from a deficit, are not offered: of lots
  // with 5, 0 and -2, just the first remains. An empty place lets lots of any place through. The
  // warning about expired lots uses that, so it doesn't depend on the place chosen. When the place
  // changes from A to B, a lot number found only in A falls back to '', which is FEFO; going from
  // A to all places keeps it.
  const listLots = (place: string) =>
    product.batches.filter(
      (lot) => lot.quantity > 0 && (place === '' || resolveBatchLocationId(lot) === place),
    );

  async function writeOff(): Promise<void> {
    // The parsed quantity must come after the spread form, or the typed text of the same name
    // would replace it.
    const saved = await save(
      () => catalogUseCases.writeOffStock.execute({ ...form, productId: product.id, quantity, user }),
      'Falha ao registrar a baixa de estoque.',
    );
    // Without a saved result the dialog stays open, and what was typed is still there to be
    // corrected or sent again.
    if (!saved) return;
    const reason = WRITE_OFF_REASON_LABELS[form.reasonCode];
    const amount = `${formatQuantityPtBr(quantity)} ${unit}`;
    showToast(`Baixa registrada (${reason}): ${amount} de ${product.name}.`, 'success');
    onClose();
  }

  return (
    <FormDialog
      form={writeOffForm}
      size="lg"
      title={`Baixa de estoque — ${product.name}`}
      description="Baixa tipada (vencimento/perda/quebra/ajuste). Gera lançamento auditado no razão de estoque. FEFO por padrão; déficit operacional gera saldo negativo com alerta."
      saveLabel={saving ? 'Registrando...' : 'Registrar baixa'}
      saveTone="danger"
      saveDisabled={quantity <= 0}
      onSave={writeOff}
      onClose={onClose}
    >
      <p className="c12">
        Estoque atual: <b>{`${formatQuantityPtBr(product.stockQuantity)} ${unit}`}</b>
      </p>
      <CodeSelect
        {...field('reasonCode')}
        className="c6"
        label="Motivo da baixa"
        labels={WRITE_OFF_REASON_LABELS}
      />
      <TextField
        {...field('quantity')}
        id="write-off-quantity"
        className="c6"
        label="Quantidade a baixar"
        inputMode="decimal"
        autoFocus
      />
      <CodeSelect
        {...field('locationId')}
        className="c6"
        label="Local de estoque"
        labels={{
          '': 'Todos os locais',
          ...Object.fromEntries(
            places.map((place) => [
              place.id,
              `${place.name} · ${formatQuantityPtBr(place.quantity)} ${unit}`,
            ]),
          ),
        }}
        onChange={(locationId) =>
          // Of a lot that isn't there, another one's goods would be written off.
          update(({ batchNumber }) => ({
            locationId,
            batchNumber: listLots(locationId).some((lot) => lot.batchNumber === batchNumber)
              ? batchNumber
              : '',
          }))
        }
        helper="Vazio = todos os locais. Ao escolher um local, a baixa sai por FEFO somente dos lotes daquele local."
      />
      <OptionSelect
        {...field('batchNumber')}
        className="c6"
        label="Lote"
        options={[
          { value: '', label: 'FEFO (automático — vence primeiro)' },
          ...sumLotsByNumber(listLots(form.locationId)).map((lot) => ({
            value: lot.batchNumber,
            label: describeLot(lot),
          })),
        ]}
        helper="Vazio = FEFO (o lote que vence primeiro sai primeiro). Se a baixa ultrapassar o saldo, o déficit entra em lote técnico negativo."
      />
      {listLots('').some(hasExpired) && (
        <StatusMark tone="danger" className="c12">
          Há lote(s) vencido(s) neste produto
        </StatusMark>
      )}
      <TextField
        {...field('note')}
        id="write-off-note"
        className="c12"
        label="Observação (opcional)"
        rows={2}
        helper="Detalhe adicional registrado no histórico/auditoria."
      />
    </FormDialog>
  );
}

/**
 * Builds the option text for a lot. One without an expiry date reads 'sem validade' where the date
 * would stand, and the expired mark comes last.
 */
function describeLot(lot: ProductBatch): string {
  const expiry = lot.expiryDate ? formatDateBR(lot.expiryDate) : 'sem validade';
  const warning = hasExpired(lot) ? ' · VENCIDO' : '';
  return `${lot.batchNumber} · val ${expiry} · ${formatQuantityPtBr(lot.quantity)} un${warning}`;
}

/** Still good on its last day, also in the evening. */
function hasExpired({ expiryDate }: ProductBatch): boolean {
  // The day is taken from the local calendar. At UTC-3, 21:30 is already 00:30 of the next day in
  // UTC, and a lot would count as expired some hours too early.
  return isExpired(expiryDate, todayLocalDate());
}
