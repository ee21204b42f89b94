/*
 * Lets the veterinarian write, issue and reprint prescriptions for a visit. The form, the records
 * and the issuing come from usePrescription, whose state is passed whole to the sections for data
 * and medicines, so that they all work on the same form. Leaving by Cancel or by the modal's own
 * close goes through leaveForm, while a successful issue closes directly. The kind of prescription
 * drives the texts about copies and validity.
 */
import { leaveForm, useConfirmation } from '@/app/confirmation.ts';
import { CheckboxField } from '@/app/fields/checkbox-field.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { OptionSelect } from '@/app/fields/option-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import {
  PRESCRIPTION_COPIES_BY_KIND,
  PRESCRIPTION_KIND_TITLES,
  PRESCRIPTION_VALIDITY_DAYS,
  type PrescriptionKind,
} from '@/encounters/domain/model/prescription.ts';
import { prescribeFor } from '@/encounters/workspace/model/drug-suggestions.ts';
import { isNonBlankText } from '@/lib/values.ts';
import {
  ActionBar,
  Button,
  ConfirmDialog,
  ErrorState,
  FormErrorSummary,
  FormSection,
  Modal,
} from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { IssuedPrescriptions } from './issued-prescriptions.tsx';
import { PrescribedData } from './prescribed-data.tsx';
import { PrescribedMedicines } from './prescribed-medicines.tsx';
import { usePrescription } from './use-prescription.ts';
import './prescriptions.css';

/**
 * The 10 and 30 days are written out in these texts, while the dialog's description reads
 * PRESCRIPTION_VALIDITY_DAYS. A change to the one must be made in the other as well.
 */
const KIND_HINTS: Readonly<Record<PrescriptionKind, string>> = {
  simples: 'Uma via. A lei não fixa prazo de validade para a receita comum.',
  antimicrobiano:
    'Validade de 10 dias. A 1ª via fica com o responsável e a 2ª é retida pela farmácia (RDC Anvisa 471/2021).',
  controlado:
    'Validade de 30 dias. A 1ª via é retida pela farmácia e a 2ª fica com o responsável (Portaria SVS/MS 344/98).',
};

interface PrescriptionDialogProps {
  /**
   * This is the visit being edited, not a flag; the modal's own open is set to true below.
   */
  open: OpenEncounter;
  /**
   * Text of an earlier, unfinished prescription, handed on to the form as it is. Left out for a
   * new one.
   */
  typed?: unknown;
  onClose: () => void;
}

/** Show it only while it is open. */
export function PrescriptionDialog({ open, typed, onClose }: PrescriptionDialogProps) {
  // Issuing calls onClose itself and not the close function below, as the prescription is stored
  // by then and there is nothing to ask about.
  const prescription = usePrescription({ open, typed, onIssued: onClose });
  const { form, animals, animal, client, veterinarian } = prescription;
  const { field, saving } = form;
  const { kind } = form.form;
  // A CRMV of blanks counts as missing. Then the error shows and the issue button stays disabled,
  // though the fields can still be filled in.
  const hasCrmv = isNonBlankText(veterinarian?.crmv);

  const confirmation = useConfirmation();
  // The form, the confirmation and the final onClose go in together, so leaveForm can put its
  // question in the ConfirmDialog at the end of the modal before anything closes.
  const close = () => leaveForm(form, confirmation, onClose);

  return (
    <Modal
      open
      size="xl"
      title="Emitir receituário"
      description={describeKind(kind)}
      onClose={close}
      footer={
        <ActionBar>
          <Button tone="ghost" disabled={saving} onClick={close}>
            Cancelar
          </Button>
          <Button
            tone="primary"
            loading={saving}
            disabled={!prescription.isReady || !hasCrmv || !animal || !client}
            onClick={prescription.issue}
          >
            {saving ? 'Emitindo…' : 'Emitir e imprimir'}
          </Button>
        </ActionBar>
      }
    >
      {!hasCrmv && (
        <ErrorState
          title="Não é possível emitir receita"
          description="Seu usuário não tem CRMV cadastrado. A prescrição é ato privativo do médico-veterinário: peça ao administrador para registrar seu CRMV no cadastro de usuários."
        />
      )}
      <FormErrorSummary title="A receita ainda não atende às exigências da norma" errors={form.errors} />
      <FormSection title="Receita">
        <CodeSelect
          {...field('kind')}
          className="c6"
          label="Tipo de receita"
          labels={PRESCRIPTION_KIND_TITLES}
          helper={KIND_HINTS[kind]}
        />
        {animals.length > 1 && (
          <OptionSelect
            {...field('animalId')}
            value={animal?.id ?? ''}
            className="c6"
            label="Animal"
            options={animals.map(({ id, name }) => ({ value: id, label: name }))}
            helper="A receita é sempre de um animal — emita uma para cada."
            onChange={(chosen) => {
              // The select gives back only an id, so the animal is looked up among those of the
              // visit. An id that is no longer there changes nothing. The medicines go through
              // prescribeFor with the new animal, because doses worked out for one animal must not
              // pass unchanged to another: 20 mL meant for a 450 kg horse would be far too much
              // for a dog.
              const other = animals.find(({ id }) => id === chosen);
              if (other) form.update(({ items }) => prescribeFor(other, items));
            }}
          />
        )}
        <CheckboxField {...field('fileCopy')} className="c12 prescription-file-copy">
          Imprimir uma cópia a mais para arquivo
          <small>
            Sai carimbada como <b>sem valor para dispensação</b>, para não ser confundida com a via da
            farmácia.
          </small>
        </CheckboxField>
      </FormSection>
      <PrescribedData prescription={prescription} />
      <PrescribedMedicines prescription={prescription} />
      <FormSection title="Orientações">
        <TextField
          {...field('warnings')}
          className="c7"
          label="Advertências ao proprietário"
          rows={2}
          placeholder="Não administrar em égua prenhe."
        />
        <TextField
          {...field('withdrawalPeriod')}
          className="c5"
          label="Período de carência"
          placeholder="30 dias para abate"
          helper="Prazo entre a última aplicação e o abate, o consumo ou a competição."
        />
      </FormSection>
      <IssuedPrescriptions encounterId={open.encounter.id} onReprint={prescription.reprint} />
      <ConfirmDialog {...confirmation.dialog} />
    </Modal>
  );
}

/**
 * Builds the line under the title from the two tables by kind. With 2 copies and 10 days it reads
 * "2 vias · válida por 10 dias a partir da emissão"; a validity of null means that the law sets
 * none, and the text says so.
 */
function describeKind(kind: PrescriptionKind): string {
  const copies = PRESCRIPTION_COPIES_BY_KIND[kind];
  const days = PRESCRIPTION_VALIDITY_DAYS[kind];
  const validity =
    days === null ? 'sem prazo de validade fixado em lei' : `válida por ${days} dias a partir da emissão`;
  return `${copies === 1 ? 'Uma via' : `${copies} vias`} · ${validity}`;
}
