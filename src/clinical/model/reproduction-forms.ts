import { isLongAgo, localDateOf, todayLocalDate } from '@/lib/dates.ts';
import { formatDateBR } from '@/lib/formats.ts';
import { createId } from '@/lib/ids.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { refuseErrors } from '@/lib/refusal.ts';
import { compareCodeUnits } from '@/lib/sorting.ts';
import { asPlainObject, isOneOf, parseLocaleDecimal } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { toInstant, toLocalDateTime } from './form-times.ts';
import {
  computeExpectedFoalingDate,
  createEmptyReproductionFicha,
  gestationDays,
  type ReproductionFicha,
  type ReproductionFichaStatus,
} from './reproduction.ts';
import type {
  ReproductionCover,
  ReproductionExam,
  ReproductionFoaling,
  ReproductionHormonalProtocol,
} from './reproduction-entries.ts';
import type { NumberLabels } from './typed-numbers.ts';
import { findYearAhead } from './year-ahead.ts';

/*
 * What is typed about a mare's season. Numbers are texts; dates are calendar dates, and an empty one stands for the
 * present, or for the day that is recorded.
 */

export type FichaForm = ReturnType<typeof createFichaForm>;

export function createFichaForm() {
  return {
    animalId: '',
    animalNome: '',
    proprietarioId: '',
    proprietarioNome: '',
    temporada: createEmptyReproductionFicha().temporada,
    garanhaoNome: '',
    garanhaoRegistro: '',
    status: 'vazia' as ReproductionFichaStatus,
    partosPrevios: '0',
    abortosPrevios: '0',
    ultimoPartoData: '',
    observacoes: '',
  };
}

export const FICHA_NUMBERS: NumberLabels<FichaForm> = {
  partosPrevios: 'Partos prévios',
  abortosPrevios: 'Abortos prévios',
};

export function buildFicha(form: FichaForm, id: string): ReproductionFicha {
  return {
    ...createEmptyReproductionFicha(form.animalId, form.animalNome),
    ...form,
    id,
    partosPrevios: parseLocaleDecimal(form.partosPrevios) ?? 0,
    abortosPrevios: parseLocaleDecimal(form.abortosPrevios) ?? 0,
  };
}

/** A mare, or an animal of which nobody wrote down the sex. */
export function mayBeMare({ sex }: Pick<Animal, 'sex'>): boolean {
  return sex === 'femea' || sex === 'femea_prenha' || sex === 'nao_informado';
}

export type CoverForm = ReturnType<typeof createCoverForm>;

export function createCoverForm(recorded?: object) {
  const empty = {
    id: '',
    dataCobertura: '',
    tipoCobertura: 'monta_natural',
    garanhaoNome: '',
    garanhaoRegistro: '',
    centroCentral: '',
    motilidade: '',
    ovulacaoConfirmada: false,
    dataOvulacaoConfirmada: '',
    observacoes: '',
  };
  return fillIn(empty, recorded);
}

/** A mare that is covered later than that after her ovulation, or her last cover, has come into heat again. */
const COVERED_AFTER_OVULATION_DAYS = 10;

/** However long a heat lasts in spring, and whenever the embryo of another mare is put in. */
const LONGEST_HEAT_DAYS = 60;

/** A foal that is born earlier doesn't live. */
export const SHORTEST_GESTATION_DAYS = 300;

export const COVER_NUMBERS: NumberLabels<CoverForm> = { motilidade: 'Motilidade (%)' };

/** Whatever she was covered for before has come to nothing. */
export const NOT_IN_FOAL = ['em_estro', 'vazia', 'anestro', 'reabsorvida', 'abortada'] as const;
export const IN_FOAL = ['gestante', 'gestante_gemelar', 'reducao_gemelar', 'parto_previsto'] as const;

export function withCover(ficha: ReproductionFicha, form: CoverForm): ReproductionFicha {
  const recorded = ficha.coberturas.find(({ id }) => id === form.id);
  const cover: ReproductionCover = {
    garanhaoId: '',
    tipoSemen: null,
    dosesSemen: null,
    morfologia: null,
    concentracao: null,
    ...recorded,
    ...form,
    ...startEntry('cob', ficha, recorded),
    egruaId: ficha.animalId,
    eguraNome: ficha.animalNome,
    dataCobertura: form.dataCobertura || (recorded?.dataCobertura ?? todayLocalDate()),
    motilidade: parseLocaleDecimal(form.motilidade),
    dataOvulacaoConfirmada: form.ovulacaoConfirmada ? form.dataOvulacaoConfirmada : '',
  };
  const isRedated = cover.dataCobertura !== recorded?.dataCobertura;
  refuseErrors({
    dataCobertura: (isRedated && findYearAhead(cover.dataCobertura)) || findOtherFoal(ficha, cover, recorded),
    dataOvulacaoConfirmada: findOtherHeat(cover),
  });
  const covered = { ...ficha, coberturas: putEntry(ficha.coberturas, cover) };
  if (!recorded) {
    const since = isOneOf(NOT_IN_FOAL, ficha.status) ? cover.dataCobertura : findAttempt(ficha);
    const status = isRegisteredInFoal(ficha, cover) ? ficha.status : statusWithEntry(ficha, covered, cover);
    return { ...covered, ...countFromCovers(covered, since), status };
  }
  const since = findAttempt(ficha);
  // The first cover of the last attempt was on an earlier day.
  const isEarlier = recorded.dataCobertura === since && cover.dataCobertura < since;
  const counted = countFromCovers(covered, isEarlier ? cover.dataCobertura : since);
  return { ...covered, ...counted, status: correctStatus(ficha, covered) };
}

/** Typed with last year's number in January, a mare covered yesterday was due in December, and announced no more. */
function findOtherHeat({ dataCobertura, dataOvulacaoConfirmada }: ReproductionCover): string | undefined {
  const days = Math.abs(gestationDays(dataCobertura, dataOvulacaoConfirmada));
  return days > LONGEST_HEAT_DAYS
    ? `Esta ovulação fica a ${days} dias da cobertura: confira as duas datas.`
    : undefined;
}

/** A ficha holds one birth: that of the next foal would take its place, or leave no way to enter it. */
function findOtherFoal(
  ficha: ReproductionFicha,
  cover: ReproductionCover,
  recorded: ReproductionCover | undefined,
): string | undefined {
  if (isForNextFoal(ficha, cover) && !isForNextFoal(ficha, recorded)) return askForNewFicha(ficha);
  if (recorded || !isOneOf(IN_FOAL, ficha.status)) return undefined;
  const days = gestationDays(ficha.dataOvulacao || ficha.dataCoberturaPrincipal, cover.dataCobertura);
  if (days >= SHORTEST_GESTATION_DAYS)
    return `Gestante há ${days} dias: registre antes o parto ou, se ela perdeu o potro, marque “Vazia”.`;
  // Left empty, the date is today. Corrected later, it would leave her "Coberta", and her birth without a button.
  const isOfBefore = ficha.dataInicio === '' || cover.dataCobertura < localDateOf(ficha.dataInicio);
  return isOfBefore || isScannedInFoal(ficha)
    ? undefined
    : 'Ela está gestante: informe a data da cobertura desta gestação ou, se ela perdeu o potro, marque “Vazia”.';
}

function askForNewFicha({ parto }: ReproductionFicha): string {
  const born = formatDateBR(parto?.dataHoraParto);
  return `Esta ficha termina com o parto de ${born}. Para a nova gestação, abra a outra ficha da égua ou comece uma nova.`;
}

/**
 * Fichas from before that rule have such covers; so have those whose birth somebody else entered meanwhile. A birth
 * and a cover whose dates were left empty are both of today.
 */
function isForNextFoal({ parto }: ReproductionFicha, cover: ReproductionCover | undefined): boolean {
  return parto !== null && cover !== undefined && cover.dataCobertura >= localDateOf(parto.dataHoraParto);
}

/** From which cover on the season counts, where somebody noted that the earlier ones had come to nothing. */
export function findAttempt(ficha: ReproductionFicha): string {
  const { dataCoberturaPrincipal } = ficha;
  const isSaidByCovers = countFromCovers(ficha, '').dataCoberturaPrincipal === dataCoberturaPrincipal;
  return isSaidByCovers ? '' : dataCoberturaPrincipal;
}

/** By which cover and ovulation the mare carries, in whatever order they were entered. */
export function countFromCovers({ coberturas }: ReproductionFicha, since: string) {
  let [dataCoberturaPrincipal, dataOvulacao, lastCover] = ['', '', ''];
  const counted = coberturas.filter(({ dataCobertura }) => dataCobertura >= since);
  for (const cover of counted.sort((a, b) => compareCodeUnits(a.dataCobertura, b.dataCobertura))) {
    // Where nobody scans, only the covers tell one heat from the next.
    const isNextHeat =
      gestationDays(dataOvulacao || lastCover, cover.dataCobertura) > COVERED_AFTER_OVULATION_DAYS;
    if (!dataCoberturaPrincipal || isNextHeat)
      [dataCoberturaPrincipal, dataOvulacao] = [cover.dataCobertura, ''];
    // Confirmed without a date, it says nothing new about when the mare foals.
    dataOvulacao = cover.dataOvulacaoConfirmada || dataOvulacao;
    lastCover = cover.dataCobertura;
  }
  return {
    ...{ dataCoberturaPrincipal, dataOvulacao },
    dataPrevistaParto: computeExpectedFoalingDate(dataOvulacao),
  };
}

/** Of a mare that was in foal when her ficha was begun, the cover that she carries by is entered afterwards. */
export function isRegisteredInFoal(ficha: ReproductionFicha, { dataCobertura }: ReproductionCover): boolean {
  const isOfBefore = dataCobertura < localDateOf(ficha.dataInicio);
  return isOneOf(IN_FOAL, ficha.status) && !isScannedInFoal(ficha) && isOfBefore;
}

function isScannedInFoal({ exames }: ReproductionFicha): boolean {
  return exames.some(({ presencaEmbriao }) => presencaEmbriao);
}

export type ExamForm = ReturnType<typeof createExamForm>;

export function createExamForm(recorded?: object) {
  const empty = {
    id: '',
    dataExame: '',
    tipoExame: 'usg',
    resultado: 'pendente',
    foliculoDominante: '',
    edemaUterino: '',
    tamanhoEmbriao: '',
    ovulacao: false,
    presencaEmbriao: false,
    corpoLuteo: false,
    gemelar: false,
    batimentoCardiaco: false,
    observacoes: '',
  };
  return fillIn(empty, recorded);
}

export const EXAM_NUMBERS: NumberLabels<ExamForm> = {
  foliculoDominante: 'Folículo dominante (mm)',
  edemaUterino: 'Edema uterino (0–3)',
  tamanhoEmbriao: 'Tamanho embrião (mm)',
};

/**
 * Ticks what was found: a mare whose scan was "Positivo" alone, or had its embryo measured, stayed "Coberta". What was
 * ticked by hand stays.
 */
export function withFindings(
  typed: ExamForm,
  change: Partial<Pick<ExamForm, 'resultado' | 'tamanhoEmbriao'>>,
): Partial<ExamForm> {
  const isAsFound = (found: ReturnType<typeof findingsOf>) =>
    typed.presencaEmbriao === found.presencaEmbriao && typed.gemelar === found.gemelar;
  // Earlier programs kept a measured embryo without its tick: put right as "Positivo", its scan left the mare "Coberta".
  const isKeptUnticked =
    change.resultado !== undefined && isAsFound(findingsOf({ ...typed, tamanhoEmbriao: '' }));
  const isFollowed = isKeptUnticked || isAsFound(findingsOf(typed));
  return { ...change, ...(isFollowed && findingsOf({ ...typed, ...change })) };
}

function findingsOf({ resultado, tamanhoEmbriao }: ExamForm) {
  const gemelar = resultado === 'gemelar';
  // One that is being lost is measured, too, and so is what may be a cyst.
  const isMeasured = (parseLocaleDecimal(tamanhoEmbriao) ?? 0) > 0 && resultado === 'pendente';
  return { presencaEmbriao: gemelar || resultado === 'positivo' || isMeasured, gemelar };
}

export function withExam(
  ficha: ReproductionFicha,
  form: ExamForm,
  touched: Partial<ExamForm> = form,
): ReproductionFicha {
  const recorded = ficha.exames.find(({ id }) => id === form.id);
  const exam: ReproductionExam = {
    tonoUterino: null,
    diasGestacao: null,
    ...NO_VETERINARIAN,
    ...recorded,
    ...form,
    ...startEntry('exam', ficha, recorded),
    animalId: ficha.animalId,
    dataExame: form.dataExame || (recorded?.dataExame ?? todayLocalDate()),
    foliculoDominante: parseLocaleDecimal(form.foliculoDominante),
    edemaUterino: parseLocaleDecimal(form.edemaUterino),
    tamanhoEmbriao: parseLocaleDecimal(form.tamanhoEmbriao),
    // Left alone, the tick says that nobody looked.
    batimentoCardiaco: touched.batimentoCardiaco ?? recorded?.batimentoCardiaco ?? null,
  };
  const isFound = exam.presencaEmbriao && !recorded?.presencaEmbriao;
  const isAfterFoal = ficha.parto !== null && exam.dataExame > localDateOf(ficha.parto.dataHoraParto);
  const isCoveredSince = ficha.coberturas.some((cover) => isForNextFoal(ficha, cover));
  // Of a mare's two fichas, the one that has ended is easily opened for a scan.
  if (isFound && isAfterFoal && !isCoveredSince) refuseErrors({ dataExame: askForNewFicha(ficha) });
  if (exam.dataExame !== recorded?.dataExame)
    refuseErrors({
      dataExame: exam.presencaEmbriao
        ? findMistypedYear(ficha, exam.dataExame)
        : findYearAhead(exam.dataExame),
    });
  const examined = { ...ficha, exames: putEntry(ficha.exames, exam) };
  const status = recorded ? correctStatus(ficha, examined) : statusWithEntry(ficha, examined, exam);
  return { ...examined, status };
}

/** What is entered late from paper must not undo what came after it: a mare that has foaled would be in foal again. */
function statusWithEntry(ficha: ReproductionFicha, entered: ReproductionFicha, { id }: { id: string }) {
  const last = lastFinding(entered);
  return last?.id === id ? last.status : ficha.status;
}

/** Nor must a correction: of another scan, the birth, a loss that somebody noted. */
function correctStatus(ficha: ReproductionFicha, corrected: ReproductionFicha): ReproductionFichaStatus {
  const [before, after] = [lastFinding(ficha)?.status, lastFinding(corrected)?.status];
  const isCurrent = before === undefined || before === ficha.status;
  return isCurrent && after !== before ? (after ?? 'vazia') : ficha.status;
}

/** What happened last decides; of one day, what was recorded last. */
export function lastFinding({ coberturas, exames, parto }: ReproductionFicha) {
  const findings = [
    ...coberturas.map((cover) => {
      const found = { part: `coberturas.${cover.id}`, day: cover.dataCobertura, status: 'coberta' as const };
      return { ...cover, ...found };
    }),
    ...exames.flatMap((exam) => {
      const status = statusAfterExam(exam);
      return status ? [{ ...exam, part: `exames.${exam.id}`, day: exam.dataExame, status }] : [];
    }),
    ...(parto
      ? [{ ...parto, part: 'parto', day: localDateOf(parto.dataHoraParto), status: 'parida' as const }]
      : []),
  ];
  return findings
    .sort((a, b) => compareCodeUnits(a.day, b.day) || compareCodeUnits(a.createdAt, b.createdAt))
    .at(-1);
}

/** The findings decide, not the chosen result. */
function statusAfterExam(
  exam: ReproductionExam,
): 'gestante' | 'gestante_gemelar' | 'diagnostico_pendente' | undefined {
  const { presencaEmbriao, gemelar, ovulacao } = exam;
  if (presencaEmbriao) return gemelar ? 'gestante_gemelar' : 'gestante';
  return ovulacao ? 'diagnostico_pendente' : undefined;
}

export type ProtocolForm = ReturnType<typeof createProtocolForm>;

export function createProtocolForm(recorded?: object) {
  const empty = {
    id: '',
    dataAplicacao: '',
    tipo: 'inducao_ovulacao',
    hormonio: '',
    dose: '',
    via: 'IM',
    dataRetorno: '',
    resultado: '',
  };
  return fillIn(empty, recorded);
}

export function withProtocol(ficha: ReproductionFicha, form: ProtocolForm): ReproductionFicha {
  const recorded = ficha.protocolosHormonais.find(({ id }) => id === form.id);
  const protocol: ReproductionHormonalProtocol = {
    ...NO_VETERINARIAN,
    ...recorded,
    ...form,
    ...startEntry('proto', ficha, recorded),
    dataAplicacao: form.dataAplicacao || (recorded?.dataAplicacao ?? todayLocalDate()),
  };
  if (protocol.dataAplicacao !== recorded?.dataAplicacao)
    refuseErrors({ dataAplicacao: findYearAhead(protocol.dataAplicacao) });
  return { ...ficha, protocolosHormonais: putEntry(ficha.protocolosHormonais, protocol) };
}

export type FoalingForm = ReturnType<typeof createFoalingForm>;

export function createFoalingForm(recorded?: ReproductionFoaling | null) {
  const empty = {
    id: '',
    /** Local time: "2026-03-10T04:30". */
    dataHoraParto: '',
    tipoParto: 'eutocico',
    potroNome: '',
    potroSexo: 'macho',
    pesoNascimento: '',
    statusPotro: 'vivo',
    assistenciaVeterinaria: false,
    placentaExpelida: false,
    colostracao: false,
    intercorrencias: '',
  };
  if (!recorded) return empty;
  return fillIn(empty, { ...recorded, dataHoraParto: toLocalDateTime(new Date(recorded.dataHoraParto)) });
}

export const FOALING_NUMBERS: NumberLabels<FoalingForm> = { pesoNascimento: 'Peso ao nascer (kg)' };

export function withFoaling(ficha: ReproductionFicha, form: FoalingForm): ReproductionFicha {
  const recorded = ficha.parto ?? undefined;
  const dataHoraParto = toInstant(form.dataHoraParto) ?? recorded?.dataHoraParto ?? new Date().toISOString();
  const born = localDateOf(dataHoraParto);
  if (!recorded || localDateOf(recorded.dataHoraParto) !== born)
    refuseErrors({ dataHoraParto: findMistypedYear(ficha, born) });
  const days = gestationDays(ficha.dataOvulacao || ficha.dataCoberturaPrincipal, dataHoraParto);
  const foaling: ReproductionFoaling = {
    tempoExpulsaoPlacenta: null,
    apgarEquino: null,
    igGPotro: null,
    potroId: createId('animal'),
    horarioColostracao: '',
    observacoes: '',
    ...NO_VETERINARIAN,
    ...recorded,
    ...form,
    ...startEntry('parto', ficha, recorded),
    egruaId: ficha.animalId,
    dataHoraParto,
    // Covered again since, she carries another foal.
    diasGestacao: days < 0 && recorded ? recorded.diasGestacao : days,
    pesoNascimento: parseLocaleDecimal(form.pesoNascimento),
  };
  return { ...ficha, parto: foaling, status: recorded ? ficha.status : 'parida' };
}

/**
 * Typed with last year's number in January, a foal was found, or born, before its mare was covered, and she was still
 * announced as due, or "Coberta". A birth of these days may well be entered after the cover of her foal heat.
 */
function findMistypedYear({ coberturas }: ReproductionFicha, day: string): string | undefined {
  const ahead = findYearAhead(day);
  if (ahead) return ahead;
  const [first] = coberturas.map(({ dataCobertura }) => dataCobertura).sort(compareCodeUnits);
  return isLongAgo(day) && first !== undefined && day < first
    ? `Esta data fica antes da cobertura de ${formatDateBR(first)}: confira o ano.`
    : undefined;
}

const NO_VETERINARIAN = { veterinarioId: '', veterinarioNome: '' } as const;

/** A corrected entry stays the one that it was. */
function startEntry(
  prefix: string,
  { id: fichaId }: ReproductionFicha,
  { id, createdAt }: { id?: string; createdAt?: string } = {},
) {
  return { id: id ?? createId(prefix), fichaId, createdAt: createdAt ?? new Date().toISOString() };
}

function putEntry<Entry extends { id: string }>(entries: readonly Entry[], entry: Entry): Entry[] {
  const isRecorded = entries.some(({ id }) => id === entry.id);
  return isRecorded ? entries.map((each) => (each.id === entry.id ? entry : each)) : [...entries, entry];
}

/** The form of an entry that is to be corrected, its numbers as they are typed. */
function fillIn<Form extends object>(empty: Form, recorded: object | undefined): Form {
  const filled = { ...empty };
  const known = asPlainObject(recorded);
  for (const field in empty) {
    const value = known[field];
    const written = typeof value === 'number' ? formatNumberInput(value) : value;
    if (isLike(empty[field], written)) filled[field] = written;
  }
  return filled;
}

function isLike<Value>(sample: Value, value: unknown): value is Value {
  return typeof value === typeof sample;
}
