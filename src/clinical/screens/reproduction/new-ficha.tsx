/*
 * Creates a ficha for a mare and hands it to the screen once it is stored. Live animals and
 * clients feed the two selects, and choosing from them writes both the id and the name into the
 * form. Going back, cancelling or opening a ficha from the side list passes through leave, so
 * typed content is dealt with before the page goes away. Saving follows its own path and ends in
 * screen.handleCreated.
 */
import { useMemo } from 'react';
import { leaveForm } from '@/app/confirmation.ts';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveRecords } from '@/app/live-records.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { RecordPage } from '@/app/record-page.tsx';
import { REPRODUCTION_STATUS_LABELS } from '@/clinical/model/reproduction.ts';
import { createFichaForm, mayBeMare } from '@/clinical/model/reproduction-forms.ts';
import { reproductionFichas } from '@/container/clinical.ts';
import { clientDisplayName } from '@/patients/model/client.ts';
import { AnimalSelect } from '@/patients/widgets/animal-select.tsx';
import { ClientSelect } from '@/patients/widgets/client-select.tsx';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import {
  Button,
  DateField,
  FootBar,
  FormErrorSummary,
  FormGrid,
  RecordDetail,
  SurfaceCard,
  showToast,
} from '@/ui/index.ts';
import { OtherFichas } from './mare-season.tsx';
import { NOT_SAVED, type ReproductionState, SAVED } from './use-reproduction-state.ts';

export function NewFicha({ screen, typed }: { screen: ReproductionState; typed: unknown }) {
  const { records: animals } = useLiveRecords(ANIMALS);
  const { records: clients } = useLiveRecords(CLIENTS);
  // Stays undefined while the animals are not there yet, so the select can tell that from an empty
  // list. The memo filters again only when the animals change, not at each keystroke in the form.
  const mares = useMemo(() => animals?.filter(mayBeMare), [animals]);
  // No id is given, unlike in the entry dialogs: the ficha does not exist yet, so the name alone
  // identifies this form.
  const form = useRecordForm({ name: 'reproduction', createForm: createFichaForm, typed });

  // Writes id and name in one update so that they cannot drift apart. An id not found among the
  // mares, or picked while they are still missing, leaves the name empty instead of keeping that
  // of the mare chosen before.
  function selectMare(animalId: string) {
    const mare = mares?.find(({ id }) => id === animalId);
    form.update({ animalId, animalNome: mare?.name ?? '' });
  }

  // Works as selectMare does, but takes the name from clientDisplayName, since that function
  // decides how a client is called.
  function selectOwner(proprietarioId: string) {
    const owner = clients?.find(({ id }) => id === proprietarioId);
    form.update({ proprietarioId, proprietarioNome: owner ? clientDisplayName(owner) : '' });
  }

  // Wraps a step that would leave the page: leaveForm gets the form, the screen's confirmation and
  // the step itself as a callback, so the step must not be called directly beside it.
  const leave = (goOn: () => void) => leaveForm(form, screen.confirmation, goOn);
  const close = () => leave(screen.close);

  // The form goes to create as typed. A falsy result ends here with the page and its values still
  // standing; otherwise the new ficha is read from saved.ficha, and the screen decides what is
  // shown next.
  async function save() {
    const saved = await form.save(() => reproductionFichas.create(form.form), NOT_SAVED);
    if (!saved) return;
    showToast(SAVED, 'success');
    screen.handleCreated(saved.ficha);
  }

  // The side list gets a copy of screen in which open is replaced, so tapping another ficha also
  // goes through leave. On the two selects, onChange has to come after the spread of form.field:
  // in JSX the later prop wins, and the field's own handler would not set the name. The create
  // button stays disabled until a mare is chosen, and cancelling is disabled while saving.
  return (
    <RecordPage
      kicker="Clínico"
      title="Reprodução Equina"
      onBack={close}
      list={<OtherFichas screen={{ ...screen, open: (ficha) => leave(() => screen.open(ficha)) }} />}
    >
      <RecordDetail className="mare-season">
        <SurfaceCard
          title="Nova Ficha Reprodutiva"
          description="Cadastro de acompanhamento reprodutivo de égua."
        />
        <FormErrorSummary errors={form.errors} />
        <FormGrid>
          <AnimalSelect
            {...form.field('animalId')}
            className="c4"
            label="Égua"
            required
            placeholder="Selecione a égua"
            animals={mares}
            chosenName={form.form.animalNome}
            onChange={selectMare}
          />
          <ClientSelect
            {...form.field('proprietarioId')}
            className="c4"
            label="Proprietário"
            placeholder="Selecione"
            clients={clients}
            chosenName={form.form.proprietarioNome}
            onChange={selectOwner}
          />
          <TextField
            {...form.field('temporada')}
            // Typed into a "2027/2028" that stood there, another season was neither.
            isReplaced
            className="c4"
            label="Temporada"
            placeholder="Ex.: 2025/2026"
          />
          <TextField
            {...form.field('garanhaoNome')}
            className="c4"
            label="Garanhão"
            placeholder="Nome do garanhão"
          />
          <TextField
            {...form.field('garanhaoRegistro')}
            className="c4"
            label="Registro garanhão (ABCCE/ABQM)"
          />
          <CodeSelect
            {...form.field('status')}
            className="c4"
            label="Status inicial"
            labels={REPRODUCTION_STATUS_LABELS}
          />
          <TextField
            {...form.field('partosPrevios')}
            className="c4"
            label="Partos prévios"
            inputMode="numeric"
            isNumber
          />
          <TextField
            {...form.field('abortosPrevios')}
            className="c4"
            label="Abortos prévios"
            inputMode="numeric"
            isNumber
          />
          <DateField {...form.field('ultimoPartoData')} className="c4" label="Data último parto" />
          <TextField {...form.field('observacoes')} label="Observações" rows={4} />
        </FormGrid>
        <FootBar>
          <Button tone="ghost" disabled={form.saving} onClick={close}>
            Cancelar
          </Button>
          <Button tone="primary" loading={form.saving} disabled={!form.form.animalId} onClick={save}>
            {form.saving ? 'Salvando...' : 'Criar ficha'}
          </Button>
        </FootBar>
      </RecordDetail>
    </RecordPage>
  );
}
