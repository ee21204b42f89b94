/*
 * Shows a list of options in a modal, where they can be added, renamed, removed and, if the caller
 * wants it, chosen. The list itself belongs to the caller: this code keeps only the text being
 * typed and the row being edited, and a change becomes visible when new `options` are passed in.
 * Adding and renaming wait for the caller's answer before they clear what was typed. Removing goes
 * through a confirmation unless `removesAtOnce` is set.
 */
import { type KeyboardEvent, useState } from 'react';
import { ActionBar, Button, ConfirmDialog, InlineEmptyState, Input, Modal } from '@/ui/index.ts';
import { useConfirmation } from './confirmation.ts';
import './options-dialog.css';

interface OptionsDialogProps {
  title: string;
  /**
   * Each value also serves as the React key of its row and tells which row is being edited, so
   * none may occur twice.
   */
  options: readonly string[];
  /**
   * For display only: the callbacks and the comparison with `selected` get the option as it is
   * stored.
   */
  format?: (option: string) => string;
  selected?: string;
  /** Makes the options a choice. */
  onSelect?: (option: string) => void;
  /** These tell whether the list was changed. */
  onAdd: (value: string) => Promise<boolean>;
  /**
   * `from` is the stored option, `to` the text as typed, neither trimmed nor compared here; an
   * unchanged name arrives too.
   */
  onRename: (from: string, to: string) => Promise<boolean>;
  onRemove: (value: string) => Promise<boolean>;
  /** For mere suggestions: a text that bears one stays as it is. */
  removesAtOnce?: boolean;
  onClose: () => void;
}

/** Edits one of the clinic's lists of options, and chooses from it. */
export function OptionsDialog(props: OptionsDialogProps) {
  const {
    title,
    options,
    format = String,
    selected,
    onSelect,
    onAdd,
    onRename,
    onRemove,
    removesAtOnce,
    onClose,
  } = props;
  const confirmation = useConfirmation();
  const [added, setAdded] = useState('');
  // One row at most is edited. `from` finds it in the list and stays fixed, while `to` follows the
  // typing; pressing "Alterar" on another row drops what was typed in the first.
  const [edited, setEdited] = useState<{ from: string; to: string } | null>(null);

  // The field is emptied only after a true answer, so that a text that was not accepted can be
  // corrected instead of typed again.
  async function add() {
    if (await onAdd(added)) setAdded('');
  }

  /** Whether it goes or is still in use: the question has been answered. */
  async function remove(option: string) {
    await onRemove(option);
  }

  // After a false answer the row stays open with its text, as when adding.
  async function rename() {
    if (edited && (await onRename(edited.from, edited.to))) setEdited(null);
  }

  return (
    <Modal
      open
      title={title}
      onClose={onClose}
      footer={
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      {options.length === 0 && <InlineEmptyState>Nenhuma opção cadastrada.</InlineEmptyState>}
      <ul className="options-dialog__list">
        {options.map((option) =>
          option === edited?.from ? (
            <li key={option}>
              <Input
                aria-label={`Novo nome de ${format(option)}`}
                autoFocus
                value={edited.to}
                onChange={({ target }) => setEdited({ from: option, to: target.value })}
                onKeyDown={onEnter(rename)}
              />
              <Button size="sm" onClick={rename}>
                Salvar
              </Button>
              <Button size="sm" tone="ghost" onClick={() => setEdited(null)}>
                Cancelar
              </Button>
            </li>
          ) : (
            <li key={option}>
              {onSelect ? (
                <Button tone="ghost" aria-pressed={option === selected} onClick={() => onSelect(option)}>
                  {format(option)}
                </Button>
              ) : (
                <span>{format(option)}</span>
              )}
              <ActionBar className="erp-actions--quiet">
                <Button
                  size="sm"
                  aria-label={`Alterar ${format(option)}`}
                  onClick={() => setEdited({ from: option, to: option })}
                >
                  Alterar
                </Button>
                <Button
                  size="sm"
                  tone="danger"
                  aria-label={`Excluir ${format(option)}`}
                  onClick={() =>
                    removesAtOnce
                      ? remove(option)
                      : confirmation.ask(askRemoval(format(option)), () => remove(option))
                  }
                >
                  Excluir
                </Button>
              </ActionBar>
            </li>
          ),
        )}
      </ul>
      <div className="erp-beside">
        <Input
          aria-label="Nova opção"
          placeholder="Nova opção…"
          value={added}
          onChange={({ target }) => setAdded(target.value)}
          onKeyDown={onEnter(add)}
        />
        <Button onClick={add}>Adicionar</Button>
      </div>
      <ConfirmDialog {...confirmation.dialog} />
    </Modal>
  );
}

/**
 * Gets the option as formatted for display. The check for use that the text speaks of is up to
 * `onRemove`; nothing here looks for it.
 */
function askRemoval(option: string) {
  return {
    title: 'Remover opção',
    description: `A opção "${option}" será removida deste catálogo se não estiver em uso.`,
    confirmLabel: 'Confirmar remoção',
    runningLabel: 'Removendo…',
    cancelLabel: 'Voltar',
  };
}

/**
 * Makes a key handler that acts on Enter and lets other keys through. Preventing the default keeps
 * Enter from also submitting a form around the field. What `act` returns is not awaited.
 */
export function onEnter(act: () => unknown) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    act();
  };
}
