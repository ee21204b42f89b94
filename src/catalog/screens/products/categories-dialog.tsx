import { type ReactNode, useState } from 'react';
import { isSameCategory } from '@/catalog/model/categories.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { failureMessage } from '@/lib/failures.ts';
import type { Refusal } from '@/lib/refusal.ts';
import { Button, ErrorState, Input, Modal, Section, showToast } from '@/ui/index.ts';

interface CategoriesDialogProps {
  categories: readonly string[];
  /** The one in the form behind. */
  chosen: string;
  canDelete: boolean;
  onSelect: (category: string) => void;
  onClose: () => void;
}

/** Show it only while it is open: what was typed belongs to one opening. */
export function CategoriesDialog({
  categories,
  chosen,
  canDelete,
  onSelect,
  onClose,
}: CategoriesDialogProps) {
  const [error, setError] = useState('');
  const [created, setCreated] = useState('');
  const [renaming, setRenaming] = useState<{ from: string; to: string } | null>(null);

  function select(category: string) {
    onSelect(category);
    onClose();
  }

  async function run<Changed extends { success: true; name: string }>(
    operation: () => Promise<Changed | Refusal>,
    failed: string,
    done: (changed: Changed) => void,
  ): Promise<void> {
    setError('');
    try {
      const result = await operation();
      if (result.success) done(result);
      else setError(result.message);
    } catch (failure) {
      const message = failureMessage(failure);
      setError(message ? `${failed}: ${message}` : `${failed}.`);
    }
  }

  const create = () =>
    run(
      () => catalogUseCases.categories.create(created),
      'Falha ao criar a categoria',
      ({ name }) => {
        showToast('Categoria criada com sucesso.', 'success');
        select(name);
      },
    );

  const rename = ({ from, to }: { from: string; to: string }) =>
    run(
      () => catalogUseCases.categories.rename(from, to),
      'Falha ao salvar a alteração da categoria',
      ({ name, isChanged }) => {
        showToast(
          isChanged ? 'Categoria atualizada com sucesso.' : 'Categoria mantida sem alterações.',
          'success',
        );
        if (isChanged && isSameCategory(from, chosen)) onSelect(name);
        setRenaming(null);
      },
    );

  const remove = (category: string) =>
    run(
      () => catalogUseCases.categories.delete(category),
      'Falha ao excluir a categoria',
      () => {
        showToast('Categoria excluída com sucesso.', 'success');
        if (!isSameCategory(category, chosen)) return;
        select(categories.find((other) => other !== category) ?? 'Medicamento');
      },
    );

  return (
    <Modal
      open
      size="lg"
      title="Gerenciar categorias"
      description="Selecione, crie, altere ou exclua categorias sem afetar os demais campos do módulo."
      onClose={onClose}
      footer={
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      {error && <ErrorState title="Categoria não atualizada" description={error} />}
      <div className="categories-dialog">
        <Section title="Categorias disponíveis">
          <ul>
            {categories.map((category) =>
              renaming?.from === category ? (
                <NamedRow key={category}>
                  <Input
                    id="catalog-category-rename-target"
                    aria-label="Novo nome da categoria"
                    placeholder="Novo nome da categoria"
                    autoFocus
                    value={renaming.to}
                    onChange={({ target }) => setRenaming({ from: category, to: target.value })}
                  />
                  <Button
                    size="sm"
                    tone="primary"
                    disabled={!renaming.to.trim()}
                    onClick={() => rename(renaming)}
                  >
                    Salvar
                  </Button>
                  <Button size="sm" tone="ghost" onClick={() => setRenaming(null)}>
                    Cancelar
                  </Button>
                </NamedRow>
              ) : (
                <NamedRow key={category}>
                  <Button
                    size="sm"
                    tone="ghost"
                    aria-pressed={category === chosen}
                    onClick={() => select(category)}
                  >
                    {category}
                  </Button>
                  <Button
                    size="sm"
                    tone="ghost"
                    aria-label={`Editar ${category}`}
                    onClick={() => setRenaming({ from: category, to: category })}
                  >
                    Editar
                  </Button>
                  {canDelete && (
                    <Button
                      size="sm"
                      tone="danger"
                      aria-label={`Excluir ${category}`}
                      onClick={() => remove(category)}
                    >
                      Excluir
                    </Button>
                  )}
                </NamedRow>
              ),
            )}
          </ul>
        </Section>
        <Section title="Nova categoria">
          <Input
            id="catalog-category-create-input"
            aria-label="Nova categoria"
            placeholder="Ex.: Antimicrobianos"
            value={created}
            onChange={({ target }) => setCreated(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && created.trim() && create()}
          />
          <Button
            tone="primary"
            className="categories-dialog__create"
            disabled={!created.trim()}
            onClick={create}
          >
            Criar e selecionar
          </Button>
          <p className="erp-desc">
            Para corrigir uma categoria existente, use o botão <strong>Editar</strong> na linha desejada à
            esquerda.
          </p>
        </Section>
      </div>
    </Modal>
  );
}

function NamedRow({ children }: { children: ReactNode }) {
  return <li className="categories-dialog__row">{children}</li>;
}
