/*
 * Lets the user pick, create, rename or delete product categories from a list of plain names.
 * Picking a name reports it to the form behind and closes the dialog. The other changes go through
 * `useCategoryChanges`, which also supplies the error shown at the top. Only the text being typed
 * is kept here: one field for a new name and one for the row being renamed.
 */
import { type ReactNode, useState } from 'react';
import { Button, ErrorState, Input, Modal, Section } from '@/ui/index.ts';
import { useCategoryChanges } from './use-category-changes.ts';

interface CategoriesDialogProps {
  /**
   * The names double as list keys and as the mark of the row being renamed, so they must be
   * unique.
   */
  categories: readonly string[];
  /** The one in the form behind. */
  chosen: string;
  /**
   * When false, the rows are built without their delete button.
   */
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
  // Enter and the button both ignore a blank name: "   " trims to nothing, so `create` isn't
  // called. Otherwise the text is passed on as typed, with its outer spaces.
  const [created, setCreated] = useState('');
  // One row at most is being renamed, and null means none. `from` stays the old name while `to`
  // follows the typing, so the row can still be found. Starting on another row replaces the pair
  // and drops the unsaved text.
  const [renaming, setRenaming] = useState<{ from: string; to: string } | null>(null);

  // Reports the choice before closing.
  function select(category: string) {
    onSelect(category);
    onClose();
  }

  // The hook gets both ways to choose: `onSelect` changes the form behind and leaves this dialog
  // open, while `select` closes it as well.
  const { error, create, rename, remove } = useCategoryChanges({ categories, chosen, onSelect, select });

  // The row leaves editing only when the rename succeeds; otherwise the typed name stays there to
  // be corrected.
  async function saveName({ from, to }: { from: string; to: string }) {
    if (await rename(from, to)) setRenaming(null);
  }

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
                    onClick={() => saveName(renaming)}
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
            onKeyDown={({ key }) => key === 'Enter' && created.trim() && create(created)}
          />
          <Button
            tone="primary"
            className="categories-dialog__create"
            disabled={!created.trim()}
            onClick={() => create(created)}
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

/**
 * Both states of a row use this component with the same key, so React keeps the list item and
 * swaps only what is in it.
 */
function NamedRow({ children }: { children: ReactNode }) {
  return <li className="categories-dialog__row">{children}</li>;
}
