/*
 * Lists the active stock locations and lets the user add, edit or deactivate them. The list comes
 * from a live query, while every change goes through catalogUseCases.stockLocations wrapped in
 * attempt, and a truthy result ends the form that asked for it. The dialog holds the draft of the
 * new place and the id of the row being edited; the edited row holds its own draft. Both forms
 * draw their inputs with PlaceFields.
 */
import { useCallback, useEffect, useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { attempt } from '@/app/outcomes.ts';
import type { StockLocation } from '@/catalog/model/stock-types.ts';
import { STOCK_LOCATION_KIND_LABELS, type StockLocationKind } from '@/catalog/model/stock-vocabulary.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { stockLocationsRepository } from '@/container/index.ts';
import { Badge, Button, EmptyState, Modal, Section } from '@/ui/index.ts';

/**
 * The part of a location that can be typed here, shared by the adding and the editing form.
 */
interface Place {
  name: string;
  kind: StockLocationKind;
}

/**
 * Serves as the first draft and as the value the form returns to after adding. It can be shared
 * because PlaceFields copies a place instead of changing it.
 */
const NEW_PLACE: Place = { name: '', kind: 'vehicle' };
const NOT_SAVED = 'Não foi possível salvar o local de estoque.';

export function StockLocationsDialog({ onClose }: { onClose: () => void }) {
  const readActive = useCallback(() => stockLocationsRepository.listActive(), []);
  const { result: locations } = useLiveQuery(readActive);
  const [added, setAdded] = useState(NEW_PLACE);
  // A single id means that one row at most is in editing; starting on another row closes the first
  // and drops its draft.
  const [editedId, setEditedId] = useState<string>();

  // The empty dependency list asks for the default location once per mounting, not on each render.
  useEffect(() => {
    catalogUseCases.stockLocations.ensureDefault();
  }, []);

  // The draft is cleared only after success, so a failed attempt leaves what was typed for another
  // try.
  async function add(): Promise<void> {
    if (await attempt(() => catalogUseCases.stockLocations.create(added), NOT_SAVED)) setAdded(NEW_PLACE);
  }

  // Adding waits for a name that is more than spaces and for the locations to have been read. A
  // row swaps PlaceRow for EditedPlace under the same key; as the component type differs, React
  // mounts the editor anew each time.
  return (
    <Modal
      open
      size="lg"
      title="Locais de estoque"
      description="Cadastre onde o estoque é guardado (clínica, caminhão, maleta de campo). O local 'Clínica' é o padrão e recebe o estoque atual."
      closeOnOutsideClick={false}
      onClose={onClose}
      footer={
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      <Section title="Adicionar local">
        <div className="stock-place-form">
          <PlaceFields place={added} onChange={setAdded} placeholder="Ex.: Caminhão 1" />
          <Button tone="primary" disabled={!added.name.trim() || !locations} onClick={add}>
            Adicionar
          </Button>
        </div>
      </Section>
      <Section title="Locais cadastrados">
        {locations?.length === 0 && (
          <EmptyState title="Nenhum local" description="Adicione o primeiro local de estoque acima." />
        )}
        <ul>
          {locations?.map((location) =>
            location.id === editedId ? (
              <EditedPlace key={location.id} location={location} onDone={() => setEditedId(undefined)} />
            ) : (
              <PlaceRow key={location.id} location={location} onEdit={() => setEditedId(location.id)} />
            ),
          )}
        </ul>
      </Section>
    </Modal>
  );
}

/**
 * The default location can be edited but has no button to deactivate it, so this dialog offers no
 * way to remove the place that receives stock by default.
 */
function PlaceRow({ location, onEdit }: { location: StockLocation; onEdit: () => void }) {
  const { id, name, kind, isDefault } = location;
  return (
    <li className="stock-place">
      <span className="stock-place__name">
        {name} — {STOCK_LOCATION_KIND_LABELS[kind]}
      </span>
      {isDefault && (
        <Badge size="sm" tone="info">
          Padrão
        </Badge>
      )}
      <Button size="sm" tone="ghost" aria-label={`Editar ${name}`} onClick={onEdit}>
        Editar
      </Button>
      {!isDefault && (
        <Button
          size="sm"
          tone="danger"
          aria-label={`Desativar ${name}`}
          onClick={() => attempt(() => catalogUseCases.stockLocations.deactivate(id), NOT_SAVED)}
        >
          Desativar
        </Button>
      )}
    </li>
  );
}

function EditedPlace({ location, onDone }: { location: StockLocation; onDone: () => void }) {
  // Read only when the editor mounts, so later results of the live query do not overwrite what is
  // being typed. Cancelling just unmounts it, and the draft is gone.
  const [place, setPlace] = useState<Place>(location);
  // The row leaves editing only when the update succeeded; otherwise the editor stays open with
  // its draft.
  async function save(): Promise<void> {
    if (await attempt(() => catalogUseCases.stockLocations.update(location.id, place), NOT_SAVED)) onDone();
  }
  return (
    <li className="stock-place-form">
      <PlaceFields place={place} onChange={setPlace} labels={['Nome do local', 'Tipo do local']} />
      <Button size="sm" tone="primary" disabled={!place.name.trim()} onClick={save}>
        Salvar
      </Button>
      <Button size="sm" tone="ghost" onClick={onDone}>
        Cancelar
      </Button>
    </li>
  );
}

interface PlaceFieldsProps {
  place: Place;
  labels?: readonly [name: string, kind: string];
  placeholder?: string;
  onChange: (place: Place) => void;
}

/**
 * Keeps no state: each keystroke passes a full copy up, so { name: 'A', kind: 'vehicle' } becomes
 * { name: 'AB', kind: 'vehicle' }. The editing form gives its own labels, which keeps its inputs
 * distinct from those of the adding form on the same screen.
 */
function PlaceFields({ place, labels = ['Nome', 'Tipo'], placeholder, onChange }: PlaceFieldsProps) {
  const [nameLabel, kindLabel] = labels;
  return (
    <>
      <TextField
        label={nameLabel}
        placeholder={placeholder}
        value={place.name}
        onChange={(name) => onChange({ ...place, name })}
      />
      <CodeSelect
        label={kindLabel}
        labels={STOCK_LOCATION_KIND_LABELS}
        value={place.kind}
        onChange={(kind) => onChange({ ...place, kind })}
      />
    </>
  );
}
