/*
 * Turns the screen's `dialog` value into the matching product dialog. Two kinds need no product
 * and are settled first; the others look theirs up by id before they are built.
 */
import { DeleteProductDialog } from './delete-product-dialog.tsx';
import { HistoryCorrectionDialog } from './history-correction/history-correction-dialog.tsx';
import { StockLedgerDialog } from './stock-ledger-dialog.tsx';
import { StockLocationsDialog } from './stock-locations-dialog.tsx';
import { TransferDialog } from './transfer-dialog.tsx';
import type { CatalogScreenState } from './use-catalog-state.ts';
import { WriteOffDialog } from './write-off-dialog.tsx';
import './catalog-dialogs.css';

/** The one dialog that is open. Each is built anew, so that nothing typed for another product is left in it. */
export function CatalogDialogs({ screen }: { screen: CatalogScreenState }) {
  const { dialog, closeDialog, open, user } = screen;
  if (!dialog) return null;
  if (dialog.kind === 'locations') return <StockLocationsDialog onClose={closeDialog} />;
  if (dialog.kind === 'correction') return <HistoryCorrectionDialog screen={screen} onClose={closeDialog} />;
  // Only the id is kept in the dialog state, so the product comes from the current list. If it is
  // no longer there, nothing is shown.
  const product = screen.products.find(({ id }) => id === dialog.productId);
  if (!product) return null;
  const given = { product, user, onClose: closeDialog };
  switch (dialog.kind) {
    case 'ledger':
      return <StockLedgerDialog product={product} onClose={closeDialog} />;
    case 'writeOff':
      return <WriteOffDialog {...given} />;
    case 'transfer':
      return <TransferDialog {...given} />;
    case 'delete':
      return (
        <DeleteProductDialog
          {...given}
          onDeleted={() => {
            // The product is gone, so the screen's `open` is closed as well as this dialog.
            closeDialog();
            open.close();
          }}
        />
      );
  }
}
