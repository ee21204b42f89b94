/*
 * Lets staff add, edit and remove wards and beds in one modal. WardsDialog holds which ward and
 * which bed are being edited: a list hands the chosen record up through onEdit, and the form above
 * that list is keyed by the record's id, so choosing another one builds the form anew with its
 * values. The lists read from screen.places, while the forms and removals write through
 * wardsAndBeds. Whether a bed is occupied is worked out from screen.stays.
 */
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { attempt } from '@/app/outcomes.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { isBedOccupied } from '@/clinical/model/hospitalization.ts';
import { type Bed, WARD_TYPE_LABELS, type Ward, wardTypeLabel } from '@/clinical/model/wards.ts';
import { wardsAndBeds } from '@/container/clinical.ts';
import { refuse } from '@/lib/refusal.ts';
import { Badge, Button, FormGrid, InlineEmptyState, Modal } from '@/ui/index.ts';
import { type HospitalState, tell } from './use-hospital-state.ts';

/**
 * Open for as long as it is rendered; closing it clears isManaging on the hospital state. Ward and
 * bed are chosen independently, so one of each can be under edit at the same time.
 */
export function WardsDialog({ screen }: { screen: HospitalState }) {
  // Undefined means the form adds a new ward. Choosing one with id 7 turns the form's key from
  // "ward undefined" into "ward 7", and React mounts a fresh form; without the key, the text typed
  // for the former ward would stay in the fields.
  const [ward, setWard] = useState<Ward>();
  const [bed, setBed] = useState<Bed>();
  const close = () => screen.setIsManaging(false);
  return (
    <Modal
      open
      size="lg"
      title="Setores e baias"
      description="Cadastre, edite ou remova setores e baias/leitos. As internações já feitas guardam um retrato da baia e não são alteradas."
      onClose={close}
      footer={
        <Button tone="ghost" onClick={close}>
          Fechar
        </Button>
      }
    >
      <WardForm key={`ward ${ward?.id}`} ward={ward} onSaved={() => setWard(undefined)} />
      <WardList screen={screen} onEdit={setWard} />
      <BedForm key={`bed ${bed?.id}`} screen={screen} bed={bed} onSaved={() => setBed(undefined)} />
      <BedList screen={screen} onEdit={setBed} />
    </Modal>
  );
}

interface WardFormProps {
  ward: Ward | undefined;
  onSaved: () => void;
}

/**
 * Adds a ward when none is given, otherwise edits the given one.
 */
function WardForm({ ward, onSaved }: WardFormProps) {
  // Read once for the ward this form was mounted with. A new ward begins as type 'hospital', so
  // the type is never blank.
  const createForm = (): Omit<Ward, 'id'> => ({ name: ward?.name ?? '', type: ward?.type ?? 'hospital' });
  const form = useRecordForm({ createForm });

  async function save() {
    // An empty id stands for a new ward, and then the whole form is sent, with its preset type
    // even if nobody touched it. For an existing ward just the changes go out, so that fields left
    // alone are not written back.
    const saved = await form.save(
      (changes) => wardsAndBeds.saveWard(ward?.id ?? '', ward ? changes : form.form),
      'Falha ao salvar setor.',
    );
    // Nothing was saved: the typed text and the chosen ward stay, so the user can try again.
    if (!saved) return;
    tell('Setor salvo.');
    // Needed after adding: the ward was undefined already, so onSaved changes no key and this same
    // form lives on with the old text unless it is emptied here.
    form.open({ name: '', type: 'hospital' });
    onSaved();
  }

  return (
    <section className="place-form">
      <h3>{ward ? 'Editar setor' : 'Novo setor'}</h3>
      <FormGrid>
        <TextField {...form.field('name')} className="c6" label="Nome do setor" />
        <CodeSelect {...form.field('type')} className="c6" label="Tipo" labels={WARD_TYPE_LABELS} />
      </FormGrid>
      <Button tone="primary" loading={form.saving} onClick={save}>
        {ward ? 'Salvar setor' : 'Adicionar setor'}
      </Button>
    </section>
  );
}

/**
 * Hands the whole ward to onEdit, since the form fills itself from the record and does not look it
 * up by id.
 */
function WardList({ screen, onEdit }: { screen: HospitalState; onEdit: (ward: Ward) => void }) {
  // Beds of the ward are not looked at here. BedList shows "Setor removido" for a bed whose ward
  // it cannot find.
  async function remove(id: string) {
    const removed = await attempt(() => wardsAndBeds.deleteWard(id), 'Falha ao remover setor.');
    if (removed) tell('Setor removido.');
  }
  // The hospital state gives empty lists until the places are loaded, so no check for undefined is
  // needed here.
  const { wards } = screen.places;
  return (
    <ul className="places">
      {wards.length === 0 && <InlineEmptyState>Nenhum setor cadastrado.</InlineEmptyState>}
      {wards.map((ward) => (
        <li key={ward.id}>
          <b>{ward.name}</b>
          <span>{wardTypeLabel(ward.type)}</span>
          <Button size="sm" tone="ghost" aria-label={`Editar ${ward.name}`} onClick={() => onEdit(ward)}>
            Editar
          </Button>
          <Button size="sm" tone="danger" aria-label={`Excluir ${ward.name}`} onClick={() => remove(ward.id)}>
            Excluir
          </Button>
        </li>
      ))}
    </ul>
  );
}

interface BedFormProps {
  screen: HospitalState;
  bed: Bed | undefined;
  onSaved: () => void;
}

/**
 * The counterpart of WardForm for beds, with the wards of the screen as choices.
 */
function BedForm({ screen, bed, onSaved }: BedFormProps) {
  const { wards } = screen.places;
  // The ward comes from the edited bed, else from the first ward in the list, else it is empty.
  // With wards A and B, a new bed starts in A, while a bed standing in B opens with B.
  const form = useRecordForm({
    createForm: () => ({ wardId: bed?.wardId ?? wards[0]?.id ?? '', label: bed?.label ?? '' }),
  });

  async function save() {
    // As with wards: an empty id and the whole form for a new bed, the id and just the changes for
    // an existing one. The preselected ward of a new bed would otherwise be missing if nobody
    // touched it.
    const saved = await form.save(
      (changes) => wardsAndBeds.saveBed(bed?.id ?? '', bed ? changes : form.form),
      'Falha ao salvar baia.',
    );
    if (!saved) return;
    tell('Baia salva.');
    // The next one is likely to stand in the same ward.
    form.open({ wardId: form.form.wardId, label: '' });
    // After adding, the key stays "bed undefined" and the form opened above lives on with its
    // ward. After an edit the key changes, and a new form starts from createForm instead.
    onSaved();
  }

  return (
    <section className="place-form">
      <h3>{bed ? 'Editar baia/leito' : 'Nova baia/leito'}</h3>
      <FormGrid>
        <OptionSelect
          {...form.field('wardId')}
          className="c6"
          label="Setor"
          options={wards.map(({ id, name }) => ({ value: id, label: name }))}
        />
        <TextField
          {...form.field('label')}
          className="c6"
          label="Identificação"
          placeholder="Ex.: Baia H-03"
        />
      </FormGrid>
      <Button tone="primary" loading={form.saving} onClick={save}>
        {bed ? 'Salvar baia' : 'Adicionar baia'}
      </Button>
    </section>
  );
}

/**
 * Joins three sources for each row: the bed itself, its ward's name found by id, and its occupancy
 * found among the stays.
 */
function BedList({ screen, onEdit }: { screen: HospitalState; onEdit: (bed: Bed) => void }) {
  const { wards, beds } = screen.places;

  async function remove(id: string) {
    // The button is disabled for an occupied bed, but the rule is kept here too, whoever calls the
    // removal. The check stands inside the attempt so that its refusal is handled in the same
    // place as a failed delete.
    const removed = await attempt(async () => {
      if (isBedOccupied(id, screen.stays)) {
        refuse('Baia ocupada por internação ativa — transfira ou finalize antes de remover.');
      }
      return wardsAndBeds.deleteBed(id);
    }, 'Falha ao remover baia.');
    if (removed) tell('Baia removida.');
  }

  return (
    <ul className="places">
      {beds.length === 0 && <InlineEmptyState>Nenhuma baia cadastrada.</InlineEmptyState>}
      {beds.map((bed) => {
        // Badge, disabled button and its tooltip share this one answer, so they cannot contradict
        // each other within a row.
        const isOccupied = isBedOccupied(bed.id, screen.stays);
        return (
          <li key={bed.id}>
            <b>{bed.label}</b>
            <span>{wards.find(({ id }) => id === bed.wardId)?.name ?? 'Setor removido'}</span>
            <Badge size="sm" tone={isOccupied ? 'warning' : 'success'}>
              {isOccupied ? 'Ocupada' : 'Livre'}
            </Badge>
            <Button size="sm" tone="ghost" aria-label={`Editar ${bed.label}`} onClick={() => onEdit(bed)}>
              Editar
            </Button>
            <Button
              size="sm"
              tone="danger"
              disabled={isOccupied}
              title={isOccupied ? 'Baia ocupada não pode ser removida.' : undefined}
              aria-label={`Excluir ${bed.label}`}
              onClick={() => remove(bed.id)}
            >
              Excluir
            </Button>
          </li>
        );
      })}
    </ul>
  );
}
