export const PRODUCT_STATUS_LABELS = {
  ATIVO: 'Ativo',
  INATIVO: 'Inativo',
} as const;
export type ProductStatus = keyof typeof PRODUCT_STATUS_LABELS;

/** The stripe on the box of a controlled drug. A stored key outside the list is kept, so look-ups may miss. */
export const TARJA_LABELS: Readonly<Record<string, string>> = {
  '': 'Sem tarja',
  vermelha: 'Tarja Vermelha',
  preta: 'Tarja Preta',
  amarela: 'Tarja Amarela',
  azul: 'Genérico',
};

/** As printed on a prescription. A stored key outside the list is kept, so look-ups may miss. */
export const PHARMACEUTICAL_FORM_LABELS: Readonly<Record<string, string>> = {
  '': '',
  solucao: 'solução',
  suspensao: 'suspensão',
  comprimido: 'comprimido',
  capsula: 'cápsula',
  pomada: 'pomada',
  gel: 'gel',
  spray: 'spray',
  po: 'pó',
  granulado: 'granulado',
  injetavel: 'solução injetável',
  vacina: 'vacina',
  pasta: 'pasta',
  outro: 'outro',
};

/** Whether another brand may take the product's place: freely, only by prescription rules, or not stated. */
export const EQUIVALENCE_POLICIES = [
  'NAO_APLICAVEL',
  'OPERACIONAL_EQUIVALENTE',
  'REGULADO_RESTRITO',
] as const;
export type EquivalencePolicy = (typeof EQUIVALENCE_POLICIES)[number];

export const ENTRY_SOURCES = ['manual', 'xml', 'legacy'] as const;
export type EntrySource = (typeof ENTRY_SOURCES)[number];

export const PRODUCT_ASSET_KINDS = [
  'primary',
  'front',
  'back',
  'label',
  'barcode',
  'lot_expiry',
  'manual',
  'certificate',
  'other',
] as const;
export type ProductAssetKind = (typeof PRODUCT_ASSET_KINDS)[number];

export const PRODUCT_ASSET_MIME_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'application/pdf'] as const;
export type ProductAssetMimeType = (typeof PRODUCT_ASSET_MIME_TYPES)[number];

export const PRODUCT_ASSET_SOURCES = [
  'camera',
  'upload',
  'supplier',
  'manufacturer',
  'gs1_or_catalog',
  'migration',
] as const;
export type ProductAssetSource = (typeof PRODUCT_ASSET_SOURCES)[number];

export const PRODUCT_ASSET_RIGHTS_STATUSES = [
  'own_capture',
  'supplier_authorized',
  'manufacturer_authorized',
  'unknown',
] as const;
export type ProductAssetRightsStatus = (typeof PRODUCT_ASSET_RIGHTS_STATUSES)[number];

export const PRODUCT_ASSET_SYNC_STATUSES = ['local', 'pending', 'synced', 'conflict', 'failed'] as const;
export type ProductAssetSyncStatus = (typeof PRODUCT_ASSET_SYNC_STATUSES)[number];
