/*
 * Shows one animal's whole record in a modal: header, key figures, registration data, vaccines,
 * prescriptions and clinical history. The dialog reads the vaccines once and uses that reading for
 * both the figures and the table, while the prescriptions and the history get only the animal's id
 * and look after their own data. Editing, registering a death and closing are handed back to the
 * screen state, so nothing here changes the animal itself.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import { useTenantVertical } from '@/app/vertical.ts';
import { summarizeVaccines } from '@/clinical/model/animal-history.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { ANIMAL_STATUS_LABELS, type Animal } from '@/patients/model/animal.ts';
import { toAnimalIdentity } from '@/patients/model/animal-identity.ts';
import { animalOwnerName, formatAnimalDate, formatWeightKg } from '@/patients/model/animal-texts.ts';
import { AnimalAvatar } from '@/patients/widgets/animal-identity/animal-avatar.tsx';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { ActionBar, Button, ContentStack, FigureRow, Modal, SurfaceCard } from '@/ui/index.ts';
import { nameOf } from './animals-table.tsx';
import { ClinicalHistory } from './clinical-history.tsx';
import { PrescriptionsTable } from './prescriptions-table.tsx';
import { useLastWeight, useVaccines } from './use-animal-records.ts';
import type { AnimalsScreenState } from './use-animals-state.ts';
import { VaccinesTable } from './vaccines-table.tsx';

interface AnimalRecordProps {
  /**
   * Passed on whole to the header and the summary, which need its client map and its actions.
   */
  screen: AnimalsScreenState;
  animal: Animal;
}

/** All that the clinic knows of an animal, to be read. */
export function AnimalRecordDialog({ screen, animal }: AnimalRecordProps) {
  // The complete reading is kept, not just its result, because `VaccinesTable` takes the whole
  // object.
  const vaccines = useVaccines(animal.id);
  // Takes the animal rather than its id, unlike the vaccines above; the figure row shows this
  // weight instead of reading a field of the animal directly.
  const weightKg = useLastWeight(animal);
  // Until the vaccines have been read there is no `result`, so the summary is worked out from an
  // empty list and the figures can be drawn at once.
  const { totalVaccines, lastVaccineAt } = summarizeVaccines(vaccines.result ?? [], animal);
  return (
    <Modal
      open
      size="lg"
      title={`Prontuário clínico — ${nameOf(animal)}`}
      description="Ficha rápida do animal, com resumo cadastral, vacinação, receituário e histórico clínico."
      onClose={screen.closeDialog}
    >
      <ContentStack>
        <TextChoice kind="animals" id={animal.id} />
        <RecordHeader screen={screen} animal={animal} />
        <FigureRow
          figures={[
            { id: 'status', label: 'Status', value: ANIMAL_STATUS_LABELS[animal.status] },
            { id: 'weight', label: 'Peso', value: formatWeightKg(weightKg) },
            { id: 'vaccines', label: 'Vacinas', value: totalVaccines },
            { id: 'last-dose', label: 'Última dose', value: formatAnimalDate(lastVaccineAt) },
          ]}
        />
        <RegistrationSummary screen={screen} animal={animal} />
        <SurfaceCard title="Vacinação">
          <VaccinesTable vaccines={vaccines} />
        </SurfaceCard>
        <SurfaceCard title="Receituário">
          <PrescriptionsTable animalId={animal.id} />
        </SurfaceCard>
        <SurfaceCard title="Histórico clínico">
          <ClinicalHistory animalId={animal.id} />
        </SurfaceCard>
      </ContentStack>
    </Modal>
  );
}

/**
 * Names the animal and offers the two actions on it. The death button is disabled once the status
 * is `obito`, so a death can't be registered a second time from here.
 */
function RecordHeader({ screen, animal }: AnimalRecordProps) {
  // Goes through the screen's client map, as the table does, so that both name the owner in the
  // same way.
  const clientName = animalOwnerName(animal, screen.clientsById);
  // A text of blanks counts as missing too. An animal with the species "Equino" and a breed of
  // spaces reads "Equino • Raça não informada" after the owner's name.
  const species = firstNonBlankText(animal.species, 'Espécie não informada');
  const breed = firstNonBlankText(animal.breed, 'Raça não informada');
  return (
    <header className="animal-record__head">
      <AnimalAvatar animal={toAnimalIdentity(animal, { clientName })} size="xl" preview />
      <div>
        <p className="erp-kicker">Prontuário clínico</p>
        <h3>{nameOf(animal)}</h3>
        <p className="erp-desc">{[clientName, species, breed].join(' • ')}</p>
      </div>
      <ActionBar>
        <Button onClick={() => screen.openEdit(animal)}>Editar cadastro</Button>
        <Button
          tone="danger"
          disabled={animal.status === 'obito'}
          onClick={() => screen.handleMarkDeceased(animal)}
        >
          Registrar óbito
        </Button>
      </ActionBar>
    </header>
  );
}

function RegistrationSummary({ screen, animal }: AnimalRecordProps) {
  // The word for the owner and the labels of the sexes depend on the tenant's vertical, so they
  // must not be written out as fixed texts in the fields below.
  const { ownerTerm, sexLabels } = useTenantVertical();
  return (
    <SurfaceCard title="Resumo cadastral">
      <StaticFields
        fields={[
          [ownerTerm, animalOwnerName(animal, screen.clientsById)],
          ['Nascimento', formatAnimalDate(animal.birthDate)],
          ['Sexo', sexLabels[animal.sex]],
          ['Pelagem', animal.coat],
          ['Microchip', animal.microchip],
          ['Passaporte', animal.passport],
        ]}
      />
      <div className="animal-record__condition">
        <h4>Condição clínica</h4>
        <p>{firstNonBlankText(animal.clinicalStatus, 'Sem condição clínica resumida.')}</p>
        <p>{firstNonBlankText(animal.notes, 'Sem observações adicionais.')}</p>
      </div>
    </SurfaceCard>
  );
}
