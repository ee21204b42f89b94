/**
 * Holds the fixed codes for stock health, places, movements and write-off reasons, with the
 * Portuguese texts for them. The union types are derived from these lists and tables, so a code
 * added to a list widens its type, and a label table typed over it won't compile until it has an
 * entry too. Records carry the codes, so a label can be reworded freely while a code can't.
 */
export const STOCK_HEALTH_STATUSES = [
  'healthy',
  'attention_low_turnover',
  'near_expiry',
  'critical',
  'expired',
  'missing_expiry',
  'blocked',
  'discarded',
  'returned',
] as const;
export type StockHealthStatus = (typeof STOCK_HEALTH_STATUSES)[number];

export const STOCK_HEALTH_LABELS: Readonly<Record<StockHealthStatus, string>> = {
  healthy: 'Saudável',
  attention_low_turnover: 'Atenção por giro baixo',
  near_expiry: 'Próximo do vencimento',
  critical: 'Crítico',
  expired: 'Vencido',
  missing_expiry: 'Sem validade informada',
  blocked: 'Bloqueado',
  discarded: 'Descartado',
  returned: 'Devolvido',
};

export const STOCK_HEALTH_ACTIONS: Readonly<Record<StockHealthStatus, string>> = {
  healthy: 'Disponível para uso e planejamento.',
  attention_low_turnover: 'Não comprar e revisar estoque alvo.',
  near_expiry: 'Priorizar uso por FEFO.',
  critical: 'Priorizar uso imediato e revisar compra.',
  expired: 'Bloquear uso normal e registrar baixa/devolução.',
  missing_expiry: 'Completar lote/validade antes de finalizar entrada.',
  blocked: 'Manter fora do estoque disponível.',
  discarded: 'Manter histórico auditável sem uso operacional.',
  returned: 'Manter histórico auditável sem uso operacional.',
};

/**
 * Left without a type annotation because the kinds are read from its keys: typed as a record of
 * strings, it would accept any text as a kind.
 */
export const STOCK_LOCATION_KIND_LABELS = {
  clinic: 'Clínica',
  vehicle: 'Caminhão / Veículo',
  field_kit: 'Maleta de campo',
  warehouse: 'Depósito',
  other: 'Outro',
} as const;
export type StockLocationKind = keyof typeof STOCK_LOCATION_KIND_LABELS;

/**
 * ADJUSTMENT covers both directions: manual corrections up or down and write-offs all use it.
 */
export const INVENTORY_MOVEMENT_TYPES = [
  'IN',
  'OUT',
  'RESERVE',
  'RELEASE',
  'REVERSAL',
  'ADJUSTMENT',
] as const;
export type InventoryMovementType = (typeof INVENTORY_MOVEMENT_TYPES)[number];

export const INVENTORY_MOVEMENT_SOURCES = [
  'xml_import',
  'purchase_manual',
  'encounter',
  'internacao',
  'transfer',
  'manual_adjustment',
  'write_off',
  'sync',
  'migration',
] as const;
export type InventoryMovementSource = (typeof INVENTORY_MOVEMENT_SOURCES)[number];

/**
 * A write-off with the reason "count" is taken by isCountedSince as a look at the shelf, just like
 * a manual adjustment.
 */
export const MOVEMENT_REASON_CODES = ['expiry', 'loss', 'breakage', 'count', 'other'] as const;
export type WriteOffReason = (typeof MOVEMENT_REASON_CODES)[number];

export const WRITE_OFF_REASON_LABELS: Readonly<Record<WriteOffReason, string>> = {
  expiry: 'Vencimento',
  loss: 'Perda',
  breakage: 'Quebra',
  count: 'Ajuste de contagem',
  other: 'Outro',
};
