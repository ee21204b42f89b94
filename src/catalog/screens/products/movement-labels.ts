/*
 * Gives stock movements their words on screen: a label and a colour tone for each type, and a
 * label for each source.
 */
import type { InventoryMovementSource, InventoryMovementType } from '@/catalog/model/stock-vocabulary.ts';
import type { StatusTone } from '@/ui/index.ts';

/**
 * The Record over the type's codes makes the compiler demand an entry when a new code is added,
 * here and in the table of sources below.
 */
export const MOVEMENT_TYPES: Readonly<Record<InventoryMovementType, { label: string; tone: StatusTone }>> = {
  IN: { label: 'Entrada', tone: 'success' },
  OUT: { label: 'Saída', tone: 'warning' },
  RESERVE: { label: 'Reserva', tone: 'warning' },
  RELEASE: { label: 'Liberação', tone: 'success' },
  REVERSAL: { label: 'Estorno', tone: 'neutral' },
  ADJUSTMENT: { label: 'Ajuste', tone: 'info' },
};

export const MOVEMENT_SOURCE_LABELS: Readonly<Record<InventoryMovementSource, string>> = {
  xml_import: 'Importação XML',
  purchase_manual: 'Compra manual',
  encounter: 'Atendimento',
  internacao: 'internacao',
  manual_adjustment: 'Ajuste manual',
  write_off: 'Baixa',
  transfer: 'Transferência',
  sync: 'Sincronização',
  migration: 'Migração',
};
