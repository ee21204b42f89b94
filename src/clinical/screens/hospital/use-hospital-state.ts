import { useEffect, useMemo, useState } from 'react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { useFirstShown } from '@/app/first-shown.ts';
import { withBeginning } from '@/app/form-draft.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveQuery } from '@/app/live-query.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { RecordDrafts } from '@/app/record-drafts.tsx';
import { ownerOfPatient, summarizeHospitalizations } from '@/clinical/model/hospitalization.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { buildHospitalizationReport } from '@/clinical/model/hospitalization-report.ts';
import { describePosting, describeRecovery } from '@/clinical/model/stay-billing.ts';
import { DEFAULT_STAY_FILTERS, filterStays, type StayFilters } from '@/clinical/model/stay-list.ts';
import { consumeAdmissionIntent } from '@/clinical/widgets/admission-intent.ts';
import { STAYS } from '@/clinical/widgets/live-stays.ts';
import { hospitalizations, stayBilling, wardsAndBeds } from '@/container/clinical.ts';
import { authService } from '@/container/index.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { failureText } from '@/lib/failures.ts';
import type { Refusal } from '@/lib/refusal.ts';
import { useClientNames } from '@/patients/widgets/live-client-names.ts';
import { ANIMALS } from '@/patients/widgets/live-patients.ts';
import { printHtml } from '@/platform/printing.ts';
import { showToast, showUndoToast } from '@/ui/index.ts';

const EDIT = 'internacao.record.edit';
const EXECUTE = 'internacao.task.execute';
const DISCHARGE = 'internacao.discharge.execute';

const NONE: readonly Hospitalization[] = [];
const NOWHERE = { wards: [], beds: [] };

/** An admission is always of a new stay. */
const nowhere = async () => undefined;
const loadPlaces = () => wardsAndBeds.load();

type StayAnswer = { success: true; stay: Hospitalization } | Refusal;

/** Data, filters and actions of the hospital. Every action names its stay: another one may show by the time it ends. */
export function useHospitalState() {
  const live = useLiveRecords(STAYS);
  const { records: animals } = useLiveRecords(ANIMALS);
  const nameClient = useClientNames();
  const stays = useMemo(() => {
    const patients = new Map(animals?.map((animal) => [animal.id, animal]));
    return (live.records ?? NONE).map((stay) => {
      const animal = patients.get(stay.animalId);
      const { clientId, clientName } = ownerOfPatient(stay, animal);
      const animalName = animal?.name || stay.animalName;
      return { ...stay, animalName, clientId, clientName: nameClient(clientId, clientName) };
    });
  }, [live.records, animals, nameClient]);
  const places = useLiveQuery(loadPlaces);
  const company = useAppField('companyProfile');
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const now = useCurrentMinute();
  const [filters, setFilters] = useState(DEFAULT_STAY_FILTERS);
  const [selectedId, setSelectedId] = useState<string>();
  const [isOpened, setIsOpened] = useState(false);
  const [admission, setAdmission] = useState<{ typed?: unknown } | null>(null);
  const [isManaging, setIsManaging] = useState(false);
  // Whoever types has chosen the stay: a newer admission must not take its place.
  const [drafts] = useState(() => new RecordDrafts(setSelectedId));
  const [restored, setRestored] = useState(0);

  useEffect(() => {
    const intent = consumeAdmissionIntent();
    if (intent) setAdmission({ typed: withBeginning({}, intent) });
  }, []);
  useFormLeftBehind('admission', admission ? undefined : nowhere, (_stay, typed) => setAdmission({ typed }));

  const filtered = useMemo(() => filterStays(stays, filters, now), [stays, filters, now]);
  const first = useFirstShown(filtered);

  /** Shows the changed stay at once, not only when the database tells of it. */
  async function act(id: string, operation: () => Promise<StayAnswer>, failed: string) {
    // Without its late dose the filters may no longer find it: the next press would meet another animal.
    setSelectedId(id);
    const done = await attempt(operation, failed);
    if (!done) return null;
    live.show(done.stay);
    return done.stay;
  }

  /** The dose stands whatever becomes of its charge: the discharge tries again. */
  async function postCharge(stay: Hospitalization, taskId: string): Promise<string> {
    const task = stay.treatmentTasks.find(({ id }) => id === taskId);
    if (!task) return '';
    try {
      return describePosting(await stayBilling.postTask(stay, task));
    } catch (error) {
      return ` Atenção: falha ao lançar a cobrança no atendimento (${failureText(error)}).`;
    }
  }

  async function recoverCharges(stay: Hospitalization): Promise<string> {
    try {
      return describeRecovery(await stayBilling.recoverCharges(stay));
    } catch (error) {
      return ` Atenção: não foi possível conferir as cobranças (${failureText(error)}).`;
    }
  }

  return {
    stays,
    loading: (!live.records && !live.hasFailed) || (!places.result && !places.hasFailed),
    hasFailed: (live.hasFailed && !live.records) || (places.hasFailed && !places.result),
    reload() {
      places.reload();
      return live.reload();
    },
    now,
    summary: useMemo(() => summarizeHospitalizations(stays, now), [stays, now]),
    places: places.result ?? NOWHERE,
    canEdit: can(user, EDIT),
    canExecute: can(user, EXECUTE),
    canDischarge: can(user, DISCHARGE),

    filters,
    filtered,
    updateFilter<Field extends keyof StayFilters>(field: Field, value: StayFilters[Field]) {
      setFilters((current) => ({ ...current, [field]: value }));
    },

    /** The newest admission until somebody chooses or types. */
    shown: stays.find(({ id }) => id === selectedId) ?? first,
    select: setSelectedId,
    /** Where board and record have no room side by side. */
    isOpened,
    setIsOpened,
    drafts,
    restored,
    handleRestored([id]: readonly string[]) {
      setRestored(restored + 1);
      if (!id) return;
      setSelectedId(id);
      // On a phone the board alone would show: nobody could tell in whose record the text waits.
      setIsOpened(true);
    },

    admission,
    openAdmission: () => setAdmission({}),
    closeAdmission: () => setAdmission(null),
    handleAdmitted(stay: Hospitalization) {
      live.show(stay);
      setSelectedId(stay.id);
      setAdmission(null);
    },
    isManaging,
    setIsManaging,

    /** A stay as it was just saved, before the database tells of it. */
    show: live.show,
    async completeTask({ id }: Hospitalization, taskId: string) {
      const completedBy = user?.fullName ?? '';
      const stay = await act(
        id,
        () => hospitalizations.completeTask(id, taskId, { completedBy }),
        'Falha ao concluir tarefa.',
      );
      if (stay) tell(`Tarefa concluída com trilha local.${await postCharge(stay, taskId)}`);
    },
    async cancelTask({ id }: Hospitalization, taskId: string): Promise<boolean> {
      const stay = await act(id, () => hospitalizations.cancelTask(id, taskId), 'Falha ao cancelar ordem.');
      // It lies beside "Concluir", and nobody asks: with gloves on, a dose would be gone.
      if (stay) {
        showUndoToast('Ordem cancelada.', () =>
          act(id, () => hospitalizations.resumeTask(id, taskId), 'Falha ao retomar ordem.'),
        );
      }
      return stay !== null;
    },
    postCharge,
    /** False when nothing was written; the password is asked for before. */
    async discharge({ id }: Hospitalization, summary: string): Promise<boolean> {
      if (!summary.trim()) {
        showRefusal('Resumo de alta obrigatório.');
        return false;
      }
      if (can(user, DISCHARGE) && !authService.hasFreshReauth(DISCHARGE)) {
        if (!(await requireStepUp('registrar alta'))) return false;
      }
      const stay = await act(id, () => hospitalizations.discharge(id, summary), 'Falha ao registrar alta.');
      if (stay) tell(`Alta registrada; baia marcada para higienização.${await recoverCharges(stay)}`);
      return stay !== null;
    },
    print(stay: Hospitalization) {
      const report = buildHospitalizationReport(stay, company);
      if (!printHtml(report, 'width=860,height=720,scrollbars=yes')) {
        showRefusal('Popup bloqueado. Permita popups para imprimir o relatório.');
      }
    },
  };
}

export type HospitalState = ReturnType<typeof useHospitalState>;

/** What asks for attention takes longer to read. */
export function tell(message: string): void {
  if (message.includes('Atenção')) showToast(message, 'warning', 8000);
  else showToast(message, 'success', 5000);
}
