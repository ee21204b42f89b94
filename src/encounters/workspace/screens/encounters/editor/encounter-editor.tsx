/*
 * Lays out one visit as a page: head, step bar, clinical sections beside the items and the bill,
 * and a foot with the actions. Everything is drawn from the one OpenEncounter passed in, whose
 * form, items and totals the sections share. The workflow steps are built here and go both to the
 * step bar and to the foot, so the two work from the same list. The errors of a refused save are
 * split by isNote into two summaries, one above the identification and one above the clinical
 * notes.
 */
import { useMemo } from 'react';
import type { FormErrors } from '@/app/form-draft.ts';
import type { EncounterForm } from '@/encounters/workspace/model/encounter-form.ts';
import { buildWorkflowSteps } from '@/encounters/workspace/model/workflow-steps.ts';
import { buildAnimalIdentities } from '@/patients/model/animal-identity.ts';
import { TextChoice } from '@/sync/widgets/sync-centre/text-choice.tsx';
import { FormErrorSummary, InlineEmptyState, joinClassNames, Page, Steps } from '@/ui/index.ts';
import { ItemsPanel } from '../items/items-panel.tsx';
import { ClientSection } from './client-section.tsx';
import { ClinicalNotesSection } from './clinical-notes-section.tsx';
import { ClinicalTimeline } from './clinical-timeline.tsx';
import { EncounterFoot } from './encounter-foot.tsx';
import { EncounterHead } from './encounter-head.tsx';
import { FinancialSummary } from './financial-summary.tsx';
import { IdentificationSection } from './identification-section.tsx';
import type { OpenEncounter } from './open-encounter.ts';
import { scrollToSection, useActiveSection } from './sections.ts';
import { VitalSignsBlock } from './vital-signs-block.tsx';
import './encounter-editor.css';

/** The visit with all its sections, in the order in which a visit goes. */
export function EncounterEditor({ open }: { open: OpenEncounter }) {
  const { encounter, form, items, animals, totals, isClosed } = open;
  // Taken from the typed form and not from the stored visit, so a client or an animal just chosen
  // shows before anything is saved.
  const { animalIds, animalNames, clientName } = form.form;
  // Built anew on each render, from what is typed as well as from the stored lines. The last
  // argument tells whether the stored visit already has its number.
  const steps = buildWorkflowSteps(form.form, items, totals.total, encounter.encounterNumber !== '');
  // The step ids double as the DOM ids of the sections below, so renaming one means renaming the
  // other. An id without a section is passed over when the active one is looked for, and selecting
  // its step does nothing.
  const activeSection = useActiveSection(steps.map(({ id }) => id));
  // The vital signs take the first animalIds.length entries of this list, so it must keep the
  // order of animalIds.
  const identities = useMemo(
    () => buildAnimalIdentities({ animalIds, animalNames, animals, clientName }),
    [animalIds, animalNames, animals, clientName],
  );
  return (
    <Page className={joinClassNames('encounter', isClosed && 'is-read-only')}>
      <EncounterHead open={open} />
      <div className="encounter-steps">
        <Steps
          label="Navegação assistida da ficha clínica"
          steps={steps}
          current={activeSection}
          onSelect={scrollToSection}
        />
      </div>
      <TextChoice kind="encounters" id={encounter.id} />
      {isClosed && form.hasChanges && (
        <InlineEmptyState tone="warning">
          Este atendimento foi encerrado enquanto você escrevia. O que você digitou está guardado e volta ao
          reabri-lo.
        </InlineEmptyState>
      )}
      <div className="encounter-columns">
        <div className="encounter-clinical">
          <ClinicalTimeline encounterId={encounter.id} animalIds={animalIds} />
          <section id="enc-identificacao" aria-label="Identificação do atendimento" data-form-root>
            <RefusedFields errors={form.errors} isShown={(field) => !isNote(field)} />
            <IdentificationSection open={open} />
          </section>
          <section id="enc-cliente-animal" aria-label="Cliente e animais do atendimento">
            <ClientSection open={open} />
          </section>
          <section id="enc-sinais-vitais" aria-label="Sinais vitais por animal">
            {identities.slice(0, animalIds.length).map((animal) => (
              <VitalSignsBlock key={animal.animalId} animal={animal} form={form} />
            ))}
          </section>
          <section id="enc-soap" aria-label="Dados clínicos SOAP" data-form-root>
            <RefusedFields errors={form.errors} isShown={isNote} />
            <ClinicalNotesSection form={form} />
          </section>
        </div>
        <div className="encounter-billing erp-support">
          <div className="encounter-bill-column">
            <section id="enc-itens" aria-label="Itens do atendimento">
              <ItemsPanel open={open} />
            </section>
            <section id="enc-financeiro" aria-label="Resumo financeiro do atendimento">
              <FinancialSummary open={open} />
            </section>
          </div>
        </div>
      </div>
      <EncounterFoot open={open} steps={steps} />
    </Page>
  );
}

interface RefusedFieldsProps {
  errors: FormErrors<EncounterForm>;
  isShown: (field: string) => boolean;
}

/** Leads to what keeps the visit from being saved: the page is long, and its save button always in sight. */
function RefusedFields({ errors, isShown }: RefusedFieldsProps) {
  // With errors for `encounterDate` and `clinicalRecord.x`, the summary above the identification
  // gets the first one and that above the notes the second.
  const shown = Object.fromEntries(Object.entries(errors).filter(([field]) => isShown(field)));
  return <FormErrorSummary title="O atendimento não foi salvo" errors={shown} />;
}

/**
 * One summary uses this test and the other its negation, so an error lands in exactly one of them.
 * The dot counts: an error on `clinicalRecord` itself is no note and goes to the identification.
 */
function isNote(field: string): boolean {
  return field.startsWith('clinicalRecord.');
}
