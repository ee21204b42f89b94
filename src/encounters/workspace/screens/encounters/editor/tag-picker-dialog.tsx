/*
 * Searches, ticks and creates tags for a visit. The ticks stay local until they are confirmed,
 * whereas a created, renamed or removed tag goes to the clinic's list at once through `tags`, so
 * cancelling does not take it back. The managing dialog opens on top with the same list functions,
 * except that renaming is wrapped to keep the ticks in step.
 */
import { useRef, useState } from 'react';
import { OptionsDialog, onEnter } from '@/app/options-dialog.tsx';
import { nameTag } from '@/encounters/domain/model/inventory-state.ts';
import { findsWords, foldSearchText } from '@/lib/search-text.ts';
import { isSameOption } from '@/patients/model/animal-options.ts';
import { Button, CheckboxCard, InlineEmptyState, Modal, SearchInput } from '@/ui/index.ts';
import type { VisitOptions } from './use-visit-options.ts';
import './pickers.css';

interface TagPickerDialogProps {
  tags: VisitOptions['tags'];
  selected: readonly string[];
  onConfirm: (tags: string[]) => void;
  onClose: () => void;
}

/**
 * Case and accents do not count for the order: "Égua" and "egua" compare as equal.
 */
const byName = new Intl.Collator('pt-BR', { sensitivity: 'base' });

/** Chooses a visit's tags. Show it only while it is open: each opening begins with those of the visit. */
export function TagPickerDialog({ tags, selected, onConfirm, onClose }: TagPickerDialogProps) {
  const [chosen, setChosen] = useState<readonly string[]>(selected);
  const [search, setSearch] = useState('');
  const [isManaging, setIsManaging] = useState(false);
  const searchBox = useRef<HTMLDivElement>(null);
  const typed = search.trim();
  // The visit's tags and the ticks are joined in, so that a tag the clinic's list lacks still has
  // a card. `selected` keeps that card in place after it is unticked. The `Set` drops exact
  // repeats.
  const known = [...new Set([...tags.options, ...selected, ...chosen])].sort(byName.compare);
  const isFound = findsWords(search);
  const shown = known.filter((tag) => isFound(foldSearchText(tag)));
  // Compared with all known tags and not just those the search shows.
  const canCreate = typed !== '' && !known.some(isSameOption(typed));

  function create() {
    // Enter comes here too, without the button that appears when there is something to create.
    if (!canCreate) return;
    // Not awaited: the tick is set right away, and `known` shows the tag through `chosen` before
    // the list has it.
    tags.onAdd(typed);
    setChosen([...chosen, typed]);
    setSearch('');
    // The emptied search takes the clicked button off the screen, and the focus would go with it.
    // Back in the box, the next tag can be typed directly.
    searchBox.current?.querySelector('input')?.focus();
  }

  /** Confirmed under its old name, a tag would be back that the clinic no longer has. */
  async function rename(from: string, to: string) {
    // The ticks wait for the list: after a refused rename they keep the old name, and the dialog
    // is told `false`.
    const isRenamed = await tags.onRename(from, to);
    const isOld = isSameOption(from);
    // Works on the current ticks, since those of this render may be outdated after the wait. With
    // `['Retorno', 'Dor']`, renaming "Dor" to " Cólica " gives `['Retorno', 'Cólica']`.
    if (isRenamed) setChosen((current) => current.map((tag) => (isOld(tag) ? to.trim() : tag)));
    return isRenamed;
  }

  return (
    <Modal
      open
      title="Etiquetas"
      description="Pesquise, selecione várias e crie novas etiquetas."
      onClose={onClose}
      footer={
        <>
          <Button tone="ghost" onClick={() => setIsManaging(true)}>
            Gerenciar
          </Button>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
          <Button tone="primary" onClick={() => onConfirm([...chosen])}>
            Confirmar ({chosen.length})
          </Button>
        </>
      }
    >
      <div className="encounter-picker">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the search box within is what takes the key */}
        <div ref={searchBox} onKeyDown={onEnter(create)}>
          <SearchInput value={search} placeholder="Buscar ou criar etiqueta" autoFocus onChange={setSearch} />
        </div>
        {canCreate && <Button onClick={create}>+ Adicionar nova etiqueta: “{typed}”</Button>}
        {shown.length === 0 && !canCreate && (
          <InlineEmptyState>Nenhuma etiqueta. Digite acima para criar a primeira.</InlineEmptyState>
        )}
        {shown.map((tag) => (
          <CheckboxCard
            key={tag}
            checked={chosen.includes(tag)}
            onChange={(isChosen) =>
              setChosen(isChosen ? [...chosen, tag] : chosen.filter((other) => other !== tag))
            }
          >
            {nameTag(tag)}
          </CheckboxCard>
        ))}
      </div>
      {isManaging && (
        <OptionsDialog
          title="Gerenciar Etiquetas"
          {...tags}
          onRename={rename}
          onClose={() => setIsManaging(false)}
        />
      )}
    </Modal>
  );
}
