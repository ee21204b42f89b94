import { localDateOf } from '@/lib/dates.ts';
import { withIds } from '@/lib/ids.ts';
import { codeOr, convertedNumberOr, readRecords, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, isPlainObject, parseLocaleDecimal, storedFields } from '@/lib/values.ts';
import {
  normalizeReproductionCover,
  normalizeReproductionExam,
  normalizeReproductionFoaling,
  normalizeReproductionHormonalProtocol,
  type ReproductionCover,
  type ReproductionExam,
  type ReproductionFoaling,
  type ReproductionHormonalProtocol,
} from './reproduction-entries.ts';

export const REPRODUCTION_SCHEMA_VERSION = 1;

const DAY_MS = 24 * 60 * 60 * 1000;
const GESTATION_DAYS = 340;

/** In the order of every status list. */
export const REPRODUCTION_STATUS_LABELS = {
  em_estro: 'Em estro',
  coberta: 'Coberta',
  diagnostico_pendente: 'Diagnóstico pendente',
  gestante: 'Gestante',
  reabsorvida: 'Reabsorvida',
  abortada: 'Abortada',
  gestante_gemelar: 'Gestante gemelar',
  reducao_gemelar: 'Redução gemelar',
  parto_previsto: 'Parto previsto',
  parida: 'Parida',
  vazia: 'Vazia',
  anestro: 'Anestro',
  problema_reprodutivo: 'Problema reprodutivo',
} as const;
export type ReproductionFichaStatus = keyof typeof REPRODUCTION_STATUS_LABELS;

const STATUS_TONES = {
  em_estro: 'info',
  coberta: 'info',
  diagnostico_pendente: 'info',
  gestante: 'success',
  reabsorvida: 'danger',
  abortada: 'danger',
  gestante_gemelar: 'warning',
  reducao_gemelar: 'neutral',
  parto_previsto: 'warning',
  parida: 'success',
  vazia: 'neutral',
  anestro: 'neutral',
  problema_reprodutivo: 'danger',
} as const satisfies Record<ReproductionFichaStatus, string>;

/** One mare's season. The Portuguese field names reach the server as they are. */
export interface ReproductionFicha {
  id: string;
  schemaVersion: number;
  /** The mare. */
  animalId: string;
  animalNome: string;
  proprietarioId: string;
  proprietarioNome: string;
  /** "2025/2026". */
  temporada: string;
  dataInicio: string;
  dataFim: string;
  status: ReproductionFichaStatus;
  partosPrevios: number;
  abortosPrevios: number;
  ultimoPartoData: string;
  intervaloPartoCobertura: number | null;
  inicioCiclo: string;
  fimCiclo: string;
  /** The lists are in order of recording. */
  coberturas: ReproductionCover[];
  exames: ReproductionExam[];
  diagnosticos: unknown[];
  parto: ReproductionFoaling | null;
  /** Calendar date of the season's first cover. */
  dataCoberturaPrincipal: string;
  dataOvulacao: string;
  /** An instant at midnight UTC: its date is its first ten characters. */
  dataPrevistaParto: string;
  /** Not kept up to date: see `gestationDays`. */
  diasGestacaoAtual: number;
  protocolosHormonais: ReproductionHormonalProtocol[];
  garanhaoId: string;
  garanhaoNome: string;
  /** The stallion's number in the studbook. */
  garanhaoRegistro: string;
  gestacaoAltoRisco: boolean;
  motivoAltoRisco: string;
  recomendacoes: string;
  veterinarioId: string;
  veterinarioNome: string;
  observacoes: string;
  /** "pending_create", "pending_update" or "synced". */
  syncStatus: string;
  deletedAt?: string | null;
  createdAt: string;
  updatedAt: string;
  /** When each part was last changed. */
  fieldHlc?: Readonly<Record<string, string>> | undefined;
}

export function createEmptyReproductionFicha(animalId = '', animalNome = ''): ReproductionFicha {
  const now = new Date();
  // Mares are covered from spring on, over the turn of the year: in January that season is still on.
  const firstYear = now.getMonth() < 6 ? now.getFullYear() - 1 : now.getFullYear();
  return normalizeReproductionFicha({
    animalId,
    animalNome,
    temporada: `${firstYear}/${firstYear + 1}`,
    dataInicio: now.toISOString(),
    syncStatus: 'pending_create',
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
  });
}

/** The server's copies are stored as they come, and one without its lists would keep the screen from opening. */
export function normalizeReproductionFicha(value: unknown): ReproductionFicha {
  const stored = storedFields<ReproductionFicha>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, [
      'id',
      'animalId',
      'animalNome',
      'proprietarioId',
      'proprietarioNome',
      'temporada',
    ]),
    ...textFields(stored, ['dataInicio', 'dataFim', 'ultimoPartoData', 'inicioCiclo', 'fimCiclo']),
    ...textFields(stored, ['dataCoberturaPrincipal', 'dataOvulacao', 'dataPrevistaParto', 'motivoAltoRisco']),
    ...textFields(stored, [
      'garanhaoId',
      'garanhaoNome',
      'garanhaoRegistro',
      'veterinarioId',
      'veterinarioNome',
    ]),
    ...textFields(stored, ['recomendacoes', 'observacoes', 'syncStatus', 'createdAt', 'updatedAt']),
    schemaVersion: convertedNumberOr(stored.schemaVersion, REPRODUCTION_SCHEMA_VERSION),
    status: codeOr(stored.status, 'vazia'),
    partosPrevios: convertedNumberOr(stored.partosPrevios, 0),
    abortosPrevios: convertedNumberOr(stored.abortosPrevios, 0),
    intervaloPartoCobertura: parseLocaleDecimal(stored.intervaloPartoCobertura),
    coberturas: withIds(readRecords(stored.coberturas, normalizeReproductionCover), 'cob'),
    exames: withIds(readRecords(stored.exames, normalizeReproductionExam), 'exam'),
    diagnosticos: Array.isArray(stored.diagnosticos) ? stored.diagnosticos : [],
    parto: isPlainObject(stored.parto) ? normalizeReproductionFoaling(stored.parto) : null,
    diasGestacaoAtual: convertedNumberOr(stored.diasGestacaoAtual, 0),
    protocolosHormonais: withIds(
      readRecords(stored.protocolosHormonais, normalizeReproductionHormonalProtocol),
      'proto',
    ),
    gestacaoAltoRisco: stored.gestacaoAltoRisco === true,
  };
}

export function reproductionStatusTone(status: ReproductionFichaStatus) {
  return STATUS_TONES[status] ?? 'neutral';
}

/** An instant at midnight UTC, as stored in `dataPrevistaParto`; empty without an ovulation date. */
export function computeExpectedFoalingDate(ovulationDate: string): string {
  const ovulation = Date.parse(ovulationDate.slice(0, 10));
  return Number.isNaN(ovulation) ? '' : new Date(ovulation + GESTATION_DAYS * DAY_MS).toISOString();
}

/** Calendar days between the two dates or instants, so that no change of the clock eats one; 0 without a start. */
export function gestationDays(start: string, end: string = new Date().toISOString()): number {
  const days = (Date.parse(localDateOf(end)) - Date.parse(localDateOf(start))) / DAY_MS;
  return Number.isNaN(days) ? 0 : days;
}
