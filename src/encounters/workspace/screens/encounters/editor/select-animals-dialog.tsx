/*
 * Lets someone tick which of a client's animals a visit covers, in a modal that works on its own
 * copy of the ids. The caller gets that copy through the confirm button; closing hands nothing
 * over. Searching narrows the cards but leaves the ticks alone. Registering a new animal passes on
 * the ticks made so far, so that the caller can carry them along.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { putNamedFirst, searchedBy } from '@/lib/search-text.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { formatAnimalDescriptor, toAnimalIdentity } from '@/patients/model/animal-identity.ts';
import { AnimalAvatar } from '@/patients/widgets/animal-identity/animal-avatar.tsx';
import { Button, CheckboxCard, InlineEmptyState, Modal, SearchInput } from '@/ui/index.ts';
import './pickers.css';

interface SelectAnimalsDialogProps {
  clientName: string;
  /** Those that can be chosen, and the visit's own. */
  animals: readonly Animal[];
  /** Also those that no register knows any more: they stay. */
  selectedIds: readonly string[];
  /**
   * Gets a fresh array that is never empty: the button stays disabled while nothing is chosen.
   */
  onConfirm: (animalIds: string[]) => void;
  /**
   * Gets the ticks as they stand, not yet confirmed and possibly none.
   */
  onRegister: (animalIds: readonly string[]) => void;
  onClose: () => void;
}

const findsAnimal = searchedBy(({ name, breed, species }: Animal) => [name, breed, species]);

/** Which of the client's animals are seen. Show it only while it is open: each opening begins with `selectedIds`. */
export function SelectAnimalsDialog(props: SelectAnimalsDialogProps) {
  const { clientName, animals, selectedIds, onConfirm, onRegister, onClose } = props;
  // The prop is read on mount and not again. An id without an animal in `animals` has no card to
  // untick, yet it stays and counts: with `['a', 'x']` and a card for `a` alone, unticking `a`
  // leaves the button at "Confirmar (1)".
  const [chosen, setChosen] = useState<readonly string[]>(selectedIds);
  const [search, setSearch] = useState('');
  // Filtered first, ordered after. A ticked animal that the search hides stays chosen, because the
  // ticks are kept as ids apart from this list.
  const shown = putNamedFirst(animals.filter(findsAnimal(search)), search);
  return (
    <Modal
      open
      title="Selecionar animais"
      description={clientName && `Animais de ${clientName}`}
      onClose={onClose}
      footer={
        <>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
          <Button tone="primary" disabled={chosen.length === 0} onClick={() => onConfirm([...chosen])}>
            Confirmar ({chosen.length})
          </Button>
        </>
      }
    >
      <div className="encounter-picker">
        {animals.length === 0 ? (
          <InlineEmptyState>Nenhum animal ativo para este cliente.</InlineEmptyState>
        ) : (
          <SearchInput value={search} placeholder="Buscar animal…" autoFocus onChange={setSearch} />
        )}
        {animals.length > 0 && shown.length === 0 && (
          <InlineEmptyState>Nenhum animal encontrado.</InlineEmptyState>
        )}
        {shown.map((animal) => (
          <AnimalChoice
            key={animal.id}
            animal={animal}
            isChosen={chosen.includes(animal.id)}
            onChange={(isChosen) =>
              setChosen(isChosen ? [...chosen, animal.id] : chosen.filter((id) => id !== animal.id))
            }
          />
        ))}
        <Button tone="ghost" icon={<Plus className="icon" />} onClick={() => onRegister(chosen)}>
          Cadastrar novo animal
        </Button>
      </div>
    </Modal>
  );
}

interface AnimalChoiceProps {
  animal: Animal;
  isChosen: boolean;
  onChange: (isChosen: boolean) => void;
}

function AnimalChoice({ animal, isChosen, onChange }: AnimalChoiceProps) {
  const identity = toAnimalIdentity(animal);
  return (
    <CheckboxCard checked={isChosen} onChange={onChange}>
      <span className="animal-identity">
        <AnimalAvatar animal={identity} />
        <span>
          <b>{animal.name}</b>
          <small>{formatAnimalDescriptor(identity)}</small>
          {animal.passport && <small>Passaporte: {animal.passport}</small>}
        </span>
      </span>
    </CheckboxCard>
  );
}
