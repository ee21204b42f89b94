/*
 * Shows the product list or the record page by `open.mode`, both fed from the one catalog state
 * created here. Dialogs are mounted beside them, so they can open over either page.
 */
import { ConfirmDialog } from '@/ui/index.ts';
import { CatalogDialogs } from './catalog-dialogs.tsx';
import { ProductRecord } from './product-record.tsx';
import { ProductsWorklist } from './products-worklist.tsx';
import { useCatalogState } from './use-catalog-state.ts';
import './products.css';

export function CatalogModuleScreen() {
  const screen = useCatalogState();
  return (
    <>
      {screen.open.mode === 'list' ? (
        <ProductsWorklist screen={screen} />
      ) : (
        <ProductRecord screen={screen} mode={screen.open.mode} />
      )}
      <CatalogDialogs screen={screen} />
      <ConfirmDialog {...screen.confirmation.dialog} />
      <ConfirmDialog {...screen.identityQuestion.dialog} />
    </>
  );
}
