/*
 * Confirms and carries out the deletion of one product. It first asks whether the product has
 * movements, and the answer decides between a plain confirmation and one that asks for the master
 * password. Both end in `remove`, which calls the use case and tells the parent only after
 * success.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { productsRepository } from '@/container/index.ts';
import { ConfirmDialog, InlineEmptyState, Input, showToast } from '@/ui/index.ts';
import type { StockDialogProps } from './write-off-dialog.tsx';

interface DeleteProductDialogProps extends StockDialogProps {
  onDeleted: () => void;
}

export function DeleteProductDialog({ product, user, onClose, onDeleted }: DeleteProductDialogProps) {
  const productId = product.id;
  // The callback keeps its identity until the product id changes, so the live query isn't handed a
  // new function on each render.
  const askForSales = useCallback(() => productsRepository.hasMovements(productId), [productId]);
  // Undefined until the answer arrives. The dialog stays closed for that time, so the plain
  // wording can't appear first for a product that has history.
  const { result: isSold } = useLiveQuery(askForSales);
  const { field, form, saving, save } = useRecordForm({ createForm: () => ({ password: '' }) });
  const password = field('password');

  async function remove(): Promise<void> {
    const deleted = await save(
      () => catalogUseCases.deleteProduct.execute({ productId, password: form.password, user }),
      'Falha ao excluir o produto.',
    );
    // A failed deletion leaves the dialog open, and the parent isn't told.
    if (!deleted) return;
    showToast('Produto excluído com sucesso.', 'success');
    onDeleted();
  }

  return (
    <ConfirmDialog
      open={isSold !== undefined}
      title={isSold ? 'Exclusão com histórico' : 'Confirmar exclusão'}
      description={`Produto: ${product.name}`}
      confirmLabel={isSold ? 'Excluir com senha master' : 'Sim, excluir permanentemente'}
      confirmDisabled={isSold && !form.password}
      confirmLoading={saving}
      onConfirm={remove}
      onCancel={onClose}
    >
      {isSold ? (
        <form
          className="delete-product"
          onSubmit={(event) => {
            // Stops the browser from submitting the form itself, which would reload the page.
            event.preventDefault();
            // Enter in the field comes this way and not through the confirm button, so the check
            // for a password is repeated here.
            if (form.password) remove();
          }}
        >
          <InlineEmptyState tone="warning">
            <strong>Este produto possui movimentações em atendimentos.</strong> A exclusão é permanente e
            irreversível. O histórico dos atendimentos onde ele foi lançado será preservado, mas o produto não
            estará mais disponível no catálogo.
          </InlineEmptyState>
          <p>
            Digite a <strong>senha master</strong> para confirmar:
          </p>
          <Input
            label="Senha master"
            type="password"
            placeholder="Digite a senha master"
            autoComplete="off"
            autoFocus
            value={password.value}
            error={password.error}
            onChange={({ target }) => password.onChange(target.value)}
          />
        </form>
      ) : (
        <InlineEmptyState tone="warning">
          Esta ação é <strong>permanente e irreversível</strong>. O produto será removido do catálogo e não
          poderá ser recuperado.
        </InlineEmptyState>
      )}
    </ConfirmDialog>
  );
}
