import { todayLocalDate } from '@/lib/dates.ts';
import { createId } from '@/lib/ids.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { isOneOf, parseLocaleDecimal } from '@/lib/values.ts';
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

/*
 * What is typed about a mare's season. Numbers are texts; dates are calendar dates, and an empty one stands for the
 * present.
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

export function createCoverForm() {
  return {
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
}

/** A mare that is covered later than that has come into heat again. */
const COVERED_AFTER_OVULATION_DAYS = 10;

export const COVER_NUMBERS: NumberLabels<CoverForm> = { motilidade: 'Motilidade (%)' };

/** Whatever she was covered for before has come to nothing. */
export const NOT_IN_FOAL = ['em_estro', 'vazia', 'anestro', 'reabsorvida', 'abortada'] as const;

export function withCover(ficha: ReproductionFicha, form: CoverForm): ReproductionFicha {
  const cover: ReproductionCover = {
    ...form,
    ...startEntry('cob', ficha),
    egruaId: ficha.animalId,
    eguraNome: ficha.animalNome,
    garanhaoId: '',
    dataCobertura: form.dataCobertura || todayLocalDate(),
    tipoSemen: null,
    dosesSemen: null,
    morfologia: null,
    concentracao: null,
    motilidade: parseLocaleDecimal(form.motilidade),
    dataOvulacaoConfirmada: form.ovulacaoConfirmada ? form.dataOvulacaoConfirmada : '',
  };
  // The foal would be expected by a pregnancy that the mare has lost, or by an ovulation that brought none.
  const isNewStart =
    isOneOf(NOT_IN_FOAL, ficha.status) ||
    gestationDays(ficha.dataOvulacao, cover.dataCobertura) > COVERED_AFTER_OVULATION_DAYS;
  return {
    ...ficha,
    coberturas: [...ficha.coberturas, cover],
    status: 'coberta',
    dataCoberturaPrincipal: (!isNewStart && ficha.dataCoberturaPrincipal) || cover.dataCobertura,
    ...(isNewStart && { dataOvulacao: '', dataPrevistaParto: '' }),
    // Confirmed without a date, it says nothing new about when the mare foals.
    ...(cover.dataOvulacaoConfirmada && {
      dataOvulacao: cover.dataOvulacaoConfirmada,
      dataPrevistaParto: computeExpectedFoalingDate(cover.dataOvulacaoConfirmada),
    }),
  };
}

export type ExamForm = ReturnType<typeof createExamForm>;

export function createExamForm() {
  return {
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
}

export const EXAM_NUMBERS: NumberLabels<ExamForm> = {
  foliculoDominante: 'Folículo dominante (mm)',
  edemaUterino: 'Edema uterino (0–3)',
  tamanhoEmbriao: 'Tamanho embrião (mm)',
};

export function withExam(
  ficha: ReproductionFicha,
  form: ExamForm,
  touched: Partial<ExamForm> = form,
): ReproductionFicha {
  const exam: ReproductionExam = {
    ...form,
    ...startEntry('exam', ficha),
    animalId: ficha.animalId,
    dataExame: form.dataExame || todayLocalDate(),
    foliculoDominante: parseLocaleDecimal(form.foliculoDominante),
    edemaUterino: parseLocaleDecimal(form.edemaUterino),
    tamanhoEmbriao: parseLocaleDecimal(form.tamanhoEmbriao),
    // Left alone, the tick says that nobody looked.
    batimentoCardiaco: touched.batimentoCardiaco ?? null,
    tonoUterino: null,
    diasGestacao: null,
    ...NO_VETERINARIAN,
  };
  return { ...ficha, exames: [...ficha.exames, exam], status: statusAfterExam(exam) ?? ficha.status };
}

/** The findings decide, not the chosen result. */
function statusAfterExam({ presencaEmbriao, gemelar, ovulacao }: ReproductionExam) {
  if (presencaEmbriao) return gemelar ? 'gestante_gemelar' : 'gestante';
  return ovulacao ? 'diagnostico_pendente' : undefined;
}

export type ProtocolForm = ReturnType<typeof createProtocolForm>;

export function createProtocolForm() {
  return {
    dataAplicacao: '',
    tipo: 'inducao_ovulacao',
    hormonio: '',
    dose: '',
    via: 'IM',
    dataRetorno: '',
    resultado: '',
  };
}

export function withProtocol(ficha: ReproductionFicha, form: ProtocolForm): ReproductionFicha {
  const protocol: ReproductionHormonalProtocol = {
    ...form,
    ...startEntry('proto', ficha),
    dataAplicacao: form.dataAplicacao || todayLocalDate(),
    ...NO_VETERINARIAN,
  };
  return { ...ficha, protocolosHormonais: [...ficha.protocolosHormonais, protocol] };
}

export type FoalingForm = ReturnType<typeof createFoalingForm>;

/** To correct what is recorded, or to add what showed later: a placenta is awaited for hours. */
export function createFoalingForm(recorded: ReproductionFoaling | null = null) {
  const weight = recorded?.pesoNascimento ?? null;
  return {
    /** Local time: "2026-03-10T04:30". */
    dataHoraParto: recorded ? toLocalDateTime(new Date(recorded.dataHoraParto)) : '',
    tipoParto: recorded?.tipoParto ?? 'eutocico',
    potroNome: recorded?.potroNome ?? '',
    potroSexo: recorded?.potroSexo ?? 'macho',
    pesoNascimento: weight === null ? '' : formatNumberInput(weight),
    statusPotro: recorded?.statusPotro ?? 'vivo',
    assistenciaVeterinaria: recorded?.assistenciaVeterinaria ?? false,
    placentaExpelida: recorded?.placentaExpelida ?? false,
    colostracao: recorded?.colostracao ?? false,
    intercorrencias: recorded?.intercorrencias ?? '',
  };
}

export const FOALING_NUMBERS: NumberLabels<FoalingForm> = { pesoNascimento: 'Peso ao nascer (kg)' };

export function withFoaling(ficha: ReproductionFicha, form: FoalingForm): ReproductionFicha {
  const recorded = ficha.parto;
  const dataHoraParto = toInstant(form.dataHoraParto) ?? recorded?.dataHoraParto ?? new Date().toISOString();
  const foaling: ReproductionFoaling = {
    ...startEntry('parto', ficha),
    egruaId: ficha.animalId,
    tempoExpulsaoPlacenta: null,
    apgarEquino: null,
    igGPotro: null,
    potroId: createId('animal'),
    horarioColostracao: '',
    observacoes: '',
    ...NO_VETERINARIAN,
    ...recorded,
    ...form,
    dataHoraParto,
    diasGestacao: gestationDays(ficha.dataOvulacao || ficha.dataCoberturaPrincipal, dataHoraParto),
    pesoNascimento: parseLocaleDecimal(form.pesoNascimento),
  };
  return { ...ficha, parto: foaling, status: recorded ? ficha.status : 'parida' };
}

const NO_VETERINARIAN = { veterinarioId: '', veterinarioNome: '' } as const;

function startEntry(prefix: string, { id: fichaId }: ReproductionFicha) {
  return { id: createId(prefix), fichaId, createdAt: new Date().toISOString() };
}
