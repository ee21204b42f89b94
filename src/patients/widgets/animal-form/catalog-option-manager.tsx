/*
 * A modal that lists options and lets the user add, rename and remove them. It keeps no copy of
 * the list: changes go to the callbacks, and a new state of the list shows once the caller passes
 * it in. Only text being typed is held here, in the modal for a new option and in each row for a
 * rename.
 */
import { type KeyboardEvent, useState } from 'react';
import { ActionBar, Button, InlineEmptyState, Input, Modal } from '@/ui/index.ts';

export interface CatalogOptionManagerProps {
  /**
   * The text of an option is also the key of its row, so it must occur only once. A renamed option
   * gets a new row.
   */
  options: readonly string[];
  /** These tell whether the list was changed. */
  onAdd: (value: string) => Promise<boolean>;
  onRename: (from: string, to: string) => Promise<boolean>;
  onRemove: (value: string) => Promise<boolean>;
  onClose: () => void;
}

/** Edits a list of options that the clinic's forms suggest. */
export function CatalogOptionManager({ options, onAdd, onClose, ...changes }: CatalogOptionManagerProps) {
  const [added, setAdded] = useState('');

  async function add() {
    // The field is emptied only after a change; when the answer is false, the text stays there to
    // be corrected.
    if (await onAdd(added)) setAdded('');
  }

  return (
    <Modal open title="Gerenciar opções" onClose={onClose} footer={<Button onClick={onClose}>Fechar</Button>}>
      <div className="animal-form__managed">
        <Input
          label="Nova opção"
          value={added}
          onChange={({ target }) => setAdded(target.value)}
          onKeyDown={onEnter(add)}
        />
        <Button onClick={add}>Adicionar</Button>
      </div>
      {options.length === 0 && <InlineEmptyState>Nenhuma opção cadastrada.</InlineEmptyState>}
      <ul className="animal-form__options">
        {options.map((option) => (
          <CatalogOption key={option} option={option} {...changes} />
        ))}
      </ul>
    </Modal>
  );
}

interface CatalogOptionProps extends Pick<CatalogOptionManagerProps, 'onRename' | 'onRemove'> {
  option: string;
}

/**
 * Each row has its own edit state, so several can be open for renaming at once.
 */
function CatalogOption({ option, onRename, onRemove }: CatalogOptionProps) {
  /** Null while it is only listed. */
  const [name, setName] = useState<string | null>(null);

  async function rename() {
    if (name !== null && (await onRename(option, name))) setName(null);
  }

  // Compared with null because an emptied field is '': the row must stay editable while the user
  // clears the old name to type another.
  if (name === null) {
    return (
      <li>
        <span>{option}</span>
        <ActionBar className="erp-actions--quiet">
          <Button size="sm" aria-label={`Alterar ${option}`} onClick={() => setName(option)}>
            Alterar
          </Button>
          <Button size="sm" tone="danger" aria-label={`Excluir ${option}`} onClick={() => onRemove(option)}>
            Excluir
          </Button>
        </ActionBar>
      </li>
    );
  }
  return (
    <li>
      <Input
        aria-label={`Novo nome de ${option}`}
        autoFocus
        value={name}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={onEnter(rename)}
      />
      <Button size="sm" onClick={rename}>
        Salvar
      </Button>
      <Button size="sm" tone="ghost" onClick={() => setName(null)}>
        Cancelar
      </Button>
    </li>
  );
}

function onEnter(act: () => unknown) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // Keeps Enter from also submitting a form that may surround the input.
    event.preventDefault();
    act();
  };
}
