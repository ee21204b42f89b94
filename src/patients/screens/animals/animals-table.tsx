/*
 * Lists the filtered animals in a table, with a short summary of each row for when there is no
 * room for columns. Owner names are looked up in the screen's client map, and labels that depend
 * on the kind of clinic come from the tenant's vertical. Selecting, opening, creating and
 * reloading all go back to the screen state; the component itself holds nothing but a reference to
 * its frame.
 */
import { Plus, Search } from 'lucide-react';
import { useRef } from 'react';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useTenantVertical, type VerticalProfile } from '@/app/vertical.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { ANIMAL_STATUS_LABELS, type Animal } from '@/patients/model/animal.ts';
import { toAnimalIdentity } from '@/patients/model/animal-identity.ts';
import { animalOwnerName, formatAnimalDate } from '@/patients/model/animal-texts.ts';
import type { Client } from '@/patients/model/client.ts';
import { AnimalAvatar } from '@/patients/widgets/animal-identity/animal-avatar.tsx';
import {
  Badge,
  Button,
  type Column,
  DataTable,
  EmptyState,
  joinClassNames,
  type StatusTone,
} from '@/ui/index.ts';
import type { AnimalsScreenState } from './use-animals-state.ts';
import { VaccineFigure } from './vaccine-figure.tsx';

/**
 * Typed over every status, so a new one fails to compile until it is given a tone here.
 */
const STATUS_TONES: Record<Animal['status'], StatusTone> = {
  ativo: 'success',
  inativo: 'warning',
  obito: 'danger',
};

export function AnimalsTable({ screen }: { screen: AnimalsScreenState }) {
  const vertical = useTenantVertical();
  // Sits on a wrapper of its own so that `press` can look at what `DataTable` has actually
  // rendered.
  const frame = useRef<HTMLDivElement>(null);
  const { clientsById } = screen;

  // Decides at the moment of the press, by whether a `table` element is in the frame, so it stays
  // right after the layout has changed. With a table the press only selects, since the row has its
  // own button for opening.
  function press(animal: Animal) {
    // Where the row has no room for its button, the row itself opens the record.
    if (frame.current?.querySelector('table')) screen.select(animal);
    else screen.openRecord(animal);
  }

  return (
    <div ref={frame}>
      <DataTable
        label="Animais"
        rows={screen.filtered}
        rowKey={({ id }) => id}
        columns={createColumns(vertical, clientsById)}
        summary={(animal) => ({
          title: nameOf(animal),
          detail: [animal.breed, animalOwnerName(animal, clientsById)].filter(Boolean).join(' · '),
          status: animal.status !== 'ativo' && <AnimalStatusBadge {...animal} />,
          action: <AnimalAvatar animal={toAnimalIdentity(animal)} size="sm" preview />,
        })}
        actions={(animal) => (
          <Button
            size="sm"
            aria-label={`Abrir ficha de ${nameOf(animal)}`}
            onClick={() => screen.openRecord(animal)}
          >
            Abrir
          </Button>
        )}
        actionsWidth={4}
        onOpen={press}
        selectedKey={screen.selectedId}
        anchorScope="animals"
        loading={
          screen.loading && {
            title: 'Carregando animais',
            description: 'Os prontuários e vínculos com clientes estão sendo preparados.',
          }
        }
        empty={<NoAnimals screen={screen} />}
      />
    </div>
  );
}

/**
 * Built anew on each render, because the titles and cells depend on the vertical and on the client
 * map. The cells look the owner up by animal, so a renamed client shows up without any change to
 * the animals.
 */
function createColumns(
  { ownerTerm, sexLabels }: VerticalProfile,
  clientsById: ReadonlyMap<string, Client>,
): Column<Animal>[] {
  return [
    {
      id: 'name',
      title: 'Animal',
      width: 15,
      cell: (animal) => <AnimalName animal={animal} ownerName={animalOwnerName(animal, clientsById)} />,
    },
    { id: 'owner', title: ownerTerm, width: 11.5, cell: (animal) => animalOwnerName(animal, clientsById) },
    { id: 'breed', title: 'Raça', width: 8.5, cell: ({ breed }) => breed },
    { id: 'sex', title: 'Sexo', width: 6.3, cell: ({ sex }) => sexLabels[sex] },
    {
      id: 'birth',
      title: 'Nascimento',
      kind: 'date',
      spare: true,
      // An empty date is returned as it is and leaves the cell blank, instead of being passed to
      // the formatter.
      cell: ({ birthDate }) => birthDate && formatAnimalDate(birthDate),
    },
    {
      id: 'status',
      title: 'Status',
      kind: 'status',
      width: 6.5,
      cell: (animal) => <AnimalStatusBadge {...animal} />,
    },
    {
      id: 'vaccines',
      title: 'Vacinas',
      kind: 'number',
      width: 5,
      spare: true,
      // This column and the next one leave the vaccines to `VaccineFigure` and only say which part
      // of its summary to show.
      cell: (animal) => <VaccineFigure animal={animal} show={({ totalVaccines }) => totalVaccines} />,
    },
    {
      id: 'last-dose',
      title: 'Última dose',
      kind: 'date',
      spare: true,
      // Unlike the birth date, a missing last dose is marked with the muted placeholder, so an
      // animal without a dose doesn't look like an empty cell.
      cell: (animal) => (
        <VaccineFigure
          animal={animal}
          show={({ lastVaccineAt }) =>
            lastVaccineAt ? formatAnimalDate(lastVaccineAt) : <span className="muted">{MISSING_VALUE}</span>
          }
        />
      ),
    },
  ];
}

function AnimalName({ animal, ownerName }: { animal: Animal; ownerName: string }) {
  const { microchip, passport, status } = animal;
  // Each number falls back on its own, so a chip without a passport still shows. The text is kept
  // in a constant because it also serves as the tooltip.
  const numbers = `Chip: ${microchip || MISSING_VALUE} · Passaporte: ${passport || MISSING_VALUE}`;
  return (
    <span className={joinClassNames('animal-name', status === 'obito' && 'is-deceased')}>
      <AnimalAvatar animal={toAnimalIdentity(animal, { clientName: ownerName })} size="md" preview />
      <span>
        <b title={animal.name}>{animal.name}</b>
        <small title={numbers}>{numbers}</small>
      </span>
    </span>
  );
}

/**
 * Needs only the status; callers spread the whole animal into it and the other fields are ignored.
 */
function AnimalStatusBadge({ status }: Pick<Animal, 'status'>) {
  return (
    <Badge size="sm" tone={STATUS_TONES[status]}>
      {ANIMAL_STATUS_LABELS[status]}
    </Badge>
  );
}

function NoAnimals({ screen }: { screen: AnimalsScreenState }) {
  // Has to come first: after a failed reading the list may be empty too, and "nothing found" would
  // send the user to the filters instead of offering another try.
  if (screen.hasFailed) return <ReadingFailure records="os animais" onRetry={screen.reload} />;
  return (
    <EmptyState
      icon={<Search className="icon" />}
      title="Nenhum animal encontrado"
      description="Revise os filtros ou cadastre um novo animal para iniciar o histórico clínico."
      actions={
        <Button icon={<Plus className="icon" />} onClick={screen.openCreate}>
          Novo animal
        </Button>
      }
    />
  );
}

/**
 * Gives titles and button labels something to say when the name is empty or only blanks; " Lua "
 * becomes "Lua". The record dialog uses it as well.
 */
export function nameOf({ name }: Pick<Animal, 'name'>): string {
  return name.trim() || 'animal sem nome';
}
