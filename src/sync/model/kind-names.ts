import { isKeyOf } from '@/lib/stored-values.ts';

const ENTITY_LABELS = {
  encounter: 'Atendimento',
  encounterItem: 'Item de atendimento',
  animal: 'Animal',
  client: 'Cliente',
  charge: 'Título financeiro',
  payment: 'Pagamento',
  installment: 'Parcela',
  batchClose: 'Fechamento em lote',
  batch_close: 'Fechamento em lote',
  clientCredit: 'Crédito de cliente',
  client_credit: 'Crédito de cliente',
  vaccineRecord: 'Vacinação',
  vaccine_record: 'Vacinação',
  prescription: 'Prescrição',
  hospitalization: 'Internação',
  agendaAppointment: 'Agendamento',
  reproducao: 'Ficha de reprodução',
  product: 'Produto',
  service: 'Serviço',
  exam: 'Exame',
  inventoryMovement: 'Movimentação de estoque',
  inventory_movement: 'Movimentação de estoque',
  purchaseOrder: 'Pedido de compra',
  xmlImport: 'Documento de compra',
  supplier: 'Fornecedor',
  payableTitle: 'Conta a pagar',
  notasFiscais: 'Nota fiscal',
  notasFiscaisItem: 'Item de nota fiscal',
  company: 'Empresa',
  legalAcceptance: 'Aceite dos termos',
} as const;

type EntityLabel = keyof typeof ENTITY_LABELS;
/** A kind of record that people can be told of. */
export type NamedKind = EntityLabel | `${EntityLabel}s`;

/** "Atendimento" for "encounter" and "encounters": changes go out under the names of their tables. */
export function syncEntityLabel(entityName: string): string {
  const name = [entityName, entityName.replace(/s$/, '')].find((each) => isKeyOf(ENTITY_LABELS, each));
  return name ? ENTITY_LABELS[name] : entityName;
}
