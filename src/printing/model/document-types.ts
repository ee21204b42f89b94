import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { isOneOf } from '@/lib/values.ts';

const PRINT_DOCUMENT_TITLES = {
  receipt: 'Recibo / Cobrança',
  quote: 'Orçamento',
  in_progress: 'Atendimento em Andamento',
  batch_pending: 'Atendimento em Lote',
  batch_finalized: 'Atendimento em Lote Finalizado',
  batch_close_summary: 'Fechamento Consolidado',
  completed: 'Atendimento Finalizado',
} as const;
export type PrintDocumentType = keyof typeof PRINT_DOCUMENT_TITLES;

/** What somebody asks to have printed; the clinical record follows the visit's status. */
export type EncounterPrintRequestType = 'clinical' | 'receipt' | 'quote';

export function resolvePrintDocumentType(
  { status }: Pick<Encounter, 'status'>,
  requested: EncounterPrintRequestType = 'clinical',
): PrintDocumentType {
  if (requested !== 'clinical') return requested;
  return isOneOf(['quote', 'in_progress', 'batch_pending', 'batch_finalized'], status) ? status : 'completed';
}

export function printDocumentTitle(type: string): string {
  return PRINT_DOCUMENT_TITLES[isKeyOf(PRINT_DOCUMENT_TITLES, type) ? type : 'completed'];
}

/** From which data a document was made; its manifest says so. */
export type SnapshotSource =
  'live_form' | 'persisted_encounter' | 'batch_close_financial_projection' | 'unknown';

/** Whoever reads the paper knows no "lote": these say more than the labels on the screen. */
export const ENCOUNTER_STATUS_PRINT_LABELS = {
  quote: 'Orçamento',
  in_progress: 'Em Atendimento',
  completed: 'Finalizado',
  batch_pending: 'Em Lote (Pendente)',
  batch_finalized: 'Em Lote (Finalizado)',
  cancelled: 'Cancelado',
};

export const ENCOUNTER_LOCATION_PRINT_LABELS = {
  campo: 'Campo',
  clinica: 'Clínica',
  fazenda: 'Fazenda / Campo',
  haras: 'Haras',
  hipódromo: 'Hipódromo',
  outro: 'Outro',
};

export const ITEM_TYPE_PRINT_LABELS = { product: 'Produto', service: 'Serviço', exam: 'Exame' };
