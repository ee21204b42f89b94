/*
 * Gathers what the catalog screen shares: the product list, the open record, the dialog on top,
 * the user's permissions and the actions on products. Saving an open record goes through
 * saveProduct, which may ask two questions before it tries again. changeStatus works outside the
 * open record and passes the changed product to the list. The result is one object that the
 * screen's components receive as CatalogScreenState.
 */
import { useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useConfirmation } from '@/app/confirmation.ts';
import { useOpenRecord } from '@/app/open-record.ts';
import { attempt } from '@/app/outcomes.ts';
import type { EditedForm } from '@/app/record-form.ts';
import { PRICES_LOCKED } from '@/catalog/model/price-changes.ts';
import { type ProductForm, productToForm, STOCK_COUNT_FIELDS } from '@/catalog/model/product-form.ts';
import { IDENTITY_NEEDS_CONFIRMATION } from '@/catalog/model/product-identity.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { PRODUCT_PARTS } from '@/catalog/model/shared-stock.ts';
import { PRODUCTS } from '@/catalog/widgets/live-catalog.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { refuse } from '@/lib/refusal.ts';
import { showToast } from '@/ui/index.ts';
import { PRODUCT_TEXTS } from './product-texts.ts';
import { useIdentityQuestion } from './use-identity-question.ts';
import { useProductList } from './use-product-list.ts';

/** The dialogs over the catalog; those of a row belong to its product. */
export type CatalogDialog =
  | { readonly kind: 'locations' | 'correction'; readonly productId?: undefined }
  | { readonly kind: 'ledger' | 'writeOff' | 'transfer' | 'delete'; readonly productId: string };

/** Data, filters and actions of the catalog screen. */
export function useCatalogState() {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const list = useProductList();
  const confirmation = useConfirmation();
  const identityQuestion = useIdentityQuestion();
  // One value for all dialogs, so opening one replaces another.
  const [dialog, setDialog] = useState<CatalogDialog | null>(null);
  const canEditPrices = can(user, 'catalogo.produto.price.edit');
  // Without the price permission, acts other than 'edit' are refused with PRICES_LOCKED.
  const open = useOpenRecord({
    name: 'products',
    source: PRODUCTS,
    parts: PRODUCT_PARTS,
    confirmation,
    toForm: productToForm,
    // A new product always brings a markup.
    findRefusal: (act) => (act === 'edit' || canEditPrices ? null : PRICES_LOCKED),
    unkept: STOCK_COUNT_FIELDS,
    save: (_edited, _changes, versions) => saveProduct(versions),
    texts: PRODUCT_TEXTS,
  });

  /** What visits have sold gets another name only when the user means it, and is who they say. */
  async function saveProduct(edited: EditedForm<ProductForm>) {
    // Both tries use the same edited form and differ only in the confirmation flag.
    const save = (isIdentityConfirmed: boolean) =>
      catalogUseCases.saveProduct.execute({ edited, products: list.products, user, isIdentityConfirmed });
    // The first try goes unconfirmed, leaving it to the use case to tell whether the identity is
    // affected. Success and other refusals are returned as they are.
    const saved = await save(false);
    if (saved.success || saved.code !== IDENTITY_NEEDS_CONFIRMATION) return saved;
    // The question comes before the step-up, so a user who declines is not asked to prove
    // identity. Each refusal has to end the save here, or the confirmed try would follow.
    if (!(await identityQuestion.ask(saved.message))) refuse('Edição de identidade cancelada.');
    if (!(await requireStepUp('editar identidade de produto'))) refuse('Confirmação cancelada.');
    return save(true);
  }

  /** Leaves the open form as it was typed. */
  async function changeStatus({ id: productId, status }: Product) {
    // Holds the status before the change, and so decides the target and the messages: 'ATIVO'
    // becomes 'INATIVO', and any other status becomes 'ATIVO'.
    const isActive = status === 'ATIVO';
    const changed = await attempt(
      () =>
        catalogUseCases.changeProductStatus.execute({ productId, status: isActive ? 'INATIVO' : 'ATIVO' }),
      isActive ? 'Não foi possível inativar o produto.' : 'Não foi possível reativar o produto.',
    );
    if (!changed) return;
    list.show(changed.product);
    showToast(isActive ? 'Produto inativado com sucesso.' : 'Produto reativado com sucesso.', 'success');
  }

  // The list is spread first, so a member named below would win over one of the same name in it.
  return {
    ...list,
    open,
    confirmation,
    identityQuestion,
    user,
    canEditPrices,
    canAdjustStock: can(user, 'catalogo.produto.stock.adjust'),
    canDelete: can(user, 'catalogo.produto.delete'),
    canCorrectHistory: can(user, 'catalogo.produto.correct-history'),
    changeStatus,
    dialog,
    setDialog,
    closeDialog: () => setDialog(null),
  };
}

/**
 * Derived from the hook, so a member added to its result reaches the components' type by itself.
 */
export type CatalogScreenState = ReturnType<typeof useCatalogState>;
