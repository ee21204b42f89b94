/*
 * Defines the four kinds of entry in a reproductive record (covers, exams, hormonal protocols and
 * foalings) and reads each from stored data of unknown shape. Each normalizer spreads the stored
 * object first and then writes the known fields over it, so that fields this code doesn't know
 * survive while known ones get their expected types. The codes are not checked against the label
 * tables here.
 */
import { readFields, textFields } from '@/lib/stored-values.ts';
import { asPlainObject, optionalString, parseLocaleDecimal, storedFields } from '@/lib/values.ts';

/**
 * The keys are the codes stored in `tipoCobertura`. Renaming one would leave the covers stored
 * under it without a label.
 */
export const REPRODUCTION_COVER_TYPE_LABELS = {
  monta_natural: 'Monta Natural',
  monta_controlada: 'Monta Controlada',
  ia_fresco: 'IA — Sêmen Fresco',
  ia_resfriado: 'IA — Sêmen Resfriado',
  ia_congelado: 'IA — Sêmen Congelado',
  te: 'Transferência de Embrião',
  fiv: 'Fertilização In Vitro',
  icsi: 'ICSI',
} as const;

/**
 * Typed with open string keys, so that a stored code outside the table can be looked up and simply
 * finds nothing.
 */
const EXAM_TYPE_LABELS: Readonly<Record<string, string>> = {
  usg: 'USG transretal',
  palpacao: 'Palpação retal',
  coleta_swab: 'Coleta de swab',
  citologia: 'Citologia',
  cultura: 'Cultura',
};

/**
 * The entries of a reproductive record. Their type and result fields hold the codes of the forms, or what
 * older records brought: shown as stored. Their dates are calendar dates, empty when unknown.
 */
interface ReproductionEntry {
  id: string;
  fichaId: string;
  createdAt: string;
}

/** One cover or insemination. */
export interface ReproductionCover extends ReproductionEntry {
  /** The mare's id. Misspelt like `eguraNome`, and staying so: the server and other devices know these names. */
  egruaId: string;
  eguraNome: string;
  garanhaoId: string;
  garanhaoNome: string;
  garanhaoRegistro: string;
  /** A key of `REPRODUCTION_COVER_TYPE_LABELS`, or empty. */
  tipoCobertura: string;
  dataCobertura: string;
  /**
   * May be null, unlike the other texts of a cover.
   */
  tipoSemen: string | null;
  dosesSemen: number | null;
  morfologia: number | null;
  concentracao: number | null;
  /** Percent. */
  motilidade: number | null;
  centroCentral: string;
  ovulacaoConfirmada: boolean;
  dataOvulacaoConfirmada: string;
  observacoes: string;
}

export interface ReproductionExam extends ReproductionEntry {
  /**
   * Goes by another name here than the `egruaId` of covers and foalings, so code that handles
   * several kinds of entry has to tell them apart.
   */
  animalId: string;
  dataExame: string;
  tipoExame: string;
  /** Millimetres, like `tamanhoEmbriao`. */
  foliculoDominante: number | null;
  corpoLuteo: boolean;
  ovulacao: boolean;
  presencaEmbriao: boolean;
  gemelar: boolean;
  /** 0 to 3. */
  edemaUterino: number | null;
  tonoUterino: number | null;
  /**
   * Null when not given, whereas the same field of a foaling falls back to 0.
   */
  diasGestacao: number | null;
  tamanhoEmbriao: number | null;
  /** Null when nobody looked for a heartbeat. */
  batimentoCardiaco: boolean | null;
  resultado: string;
  observacoes: string;
  veterinarioId: string;
  veterinarioNome: string;
}

export interface ReproductionHormonalProtocol extends ReproductionEntry {
  tipo: string;
  hormonio: string;
  /**
   * Kept as text and not parsed as a number, unlike the measures of a cover or an exam.
   */
  dose: string;
  via: string;
  dataAplicacao: string;
  dataRetorno: string;
  resultado: string;
  veterinarioId: string;
  veterinarioNome: string;
}

export interface ReproductionFoaling extends ReproductionEntry {
  /** The mare's id, misspelt as in a cover. */
  egruaId: string;
  /** An instant. */
  dataHoraParto: string;
  /**
   * Not nullable: a missing or unreadable value is stored as 0, so 0 stands for unknown.
   */
  diasGestacao: number;
  tipoParto: string;
  assistenciaVeterinaria: boolean;
  placentaExpelida: boolean;
  intercorrencias: string;
  tempoExpulsaoPlacenta: number | null;
  apgarEquino: number | null;
  igGPotro: number | null;
  /** Set aside for the foal, which has no record of its own yet. */
  potroId: string;
  potroNome: string;
  potroSexo: string;
  /** Kilograms. */
  pesoNascimento: number | null;
  statusPotro: string;
  colostracao: boolean;
  horarioColostracao: string;
  observacoes: string;
  veterinarioId: string;
  veterinarioNome: string;
}

/**
 * An unknown code is returned unchanged: "usg" gives "USG transretal", while a word from an older
 * record is shown as it is.
 */
export function reproductionExamTypeLabel(type: string): string {
  return EXAM_TYPE_LABELS[type] ?? type;
}

/**
 * The stored object has to be spread first; put last, it would bring the raw values back over the
 * converted ones. The ovulation counts as confirmed only when exactly `true` is stored, so a text
 * or a 1 reads as unconfirmed.
 */
export function normalizeReproductionCover(value: unknown): ReproductionCover {
  const stored = storedFields<ReproductionCover>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'fichaId', 'createdAt', 'egruaId', 'eguraNome', 'observacoes']),
    ...textFields(stored, [
      'garanhaoId',
      'garanhaoNome',
      'garanhaoRegistro',
      'tipoCobertura',
      'dataCobertura',
    ]),
    ...textFields(stored, ['centroCentral', 'dataOvulacaoConfirmada']),
    ...readFields(stored, ['dosesSemen', 'morfologia', 'concentracao', 'motilidade'], parseLocaleDecimal),
    tipoSemen: optionalString(stored.tipoSemen),
    ovulacaoConfirmada: stored.ovulacaoConfirmada === true,
  };
}

/**
 * The ticks go through `Boolean`, so they have two states. The heartbeat is handled apart because
 * it has three: `Boolean` would turn "nobody looked" into "none found", so anything but a real
 * boolean becomes null.
 */
export function normalizeReproductionExam(value: unknown): ReproductionExam {
  const stored = storedFields<ReproductionExam>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'fichaId', 'createdAt', 'animalId', 'dataExame', 'tipoExame', 'resultado']),
    ...textFields(stored, ['observacoes', 'veterinarioId', 'veterinarioNome']),
    ...readFields(stored, ['foliculoDominante', 'edemaUterino', 'tonoUterino'], parseLocaleDecimal),
    ...readFields(stored, ['diasGestacao', 'tamanhoEmbriao'], parseLocaleDecimal),
    ...readFields(stored, ['corpoLuteo', 'ovulacao', 'presencaEmbriao', 'gemelar'], Boolean),
    batimentoCardiaco: typeof stored.batimentoCardiaco === 'boolean' ? stored.batimentoCardiaco : null,
  };
}

/**
 * The known fields are all texts, so no number is parsed here.
 */
export function normalizeReproductionHormonalProtocol(value: unknown): ReproductionHormonalProtocol {
  const stored = storedFields<ReproductionHormonalProtocol>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'fichaId', 'createdAt', 'tipo', 'hormonio', 'dose', 'via', 'resultado']),
    ...textFields(stored, ['dataAplicacao', 'dataRetorno', 'veterinarioId', 'veterinarioNome']),
  };
}

/**
 * Measures that were not taken stay null. The days of gestation are the exception and fall back to
 * 0, since their type has no null.
 */
export function normalizeReproductionFoaling(value: unknown): ReproductionFoaling {
  const stored = storedFields<ReproductionFoaling>(value);
  return {
    ...asPlainObject(value),
    ...textFields(stored, ['id', 'fichaId', 'createdAt', 'egruaId', 'dataHoraParto', 'tipoParto']),
    ...textFields(stored, ['intercorrencias', 'potroId', 'potroNome', 'potroSexo', 'statusPotro']),
    ...textFields(stored, ['horarioColostracao', 'observacoes', 'veterinarioId', 'veterinarioNome']),
    ...readFields(stored, ['tempoExpulsaoPlacenta', 'apgarEquino'], parseLocaleDecimal),
    ...readFields(stored, ['igGPotro', 'pesoNascimento'], parseLocaleDecimal),
    ...readFields(stored, ['assistenciaVeterinaria', 'placentaExpelida', 'colostracao'], Boolean),
    diasGestacao: parseLocaleDecimal(stored.diasGestacao) ?? 0,
  };
}
