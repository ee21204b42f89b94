import { refuse } from '@/lib/refusal.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { Charge } from '../model/charge.ts';
import { balanceOfCharge } from '../model/charge-balance.ts';
import type { NotaFiscal } from '../model/fiscal.ts';
import { nameNote } from '../model/nota-fiscal-list.ts';
import { findOutdated, isNoteOut } from '../model/nota-fiscal-rules.ts';
import { isInForce } from '../model/supersession.ts';
import type { ChargeLedger } from './charge-ledger.ts';

type InvoicedStores = Pick<Stores, 'notasFiscais' | 'charges' | 'batchCloses'>;

/** The service invoices of what a charge bills, on whichever charge: a batch that is closed anew has a new one. */
export async function listInvoicesOf(charge: Charge, stores: InvoicedStores): Promise<NotaFiscal[]> {
  const others = (await listChargesOfSameVisits(charge, stores)).filter(
    (other) => other.id !== charge.id && !isOtherShare(other, charge),
  );
  const [own, ...notes] = await Promise.all(
    [charge, ...others].map(({ id }) => stores.notasFiscais.listByCharge(id)),
  );
  // What never went out for a charge that is out of use won't go out any more.
  const standing = notes.map((ofCharge, place) => {
    const other = others[place];
    return other && isInForce(other) ? ofCharge : ofCharge.filter(isNoteOut);
  });
  return [...(own ?? []), ...standing.flat()];
}

async function listChargesOfSameVisits(charge: Charge, stores: InvoicedStores): Promise<Charge[]> {
  // All of them: a corrected visit may have been another client's before.
  const batches = await stores.batchCloses.list();
  const own = batches.find(({ id }) => id === charge.batchCloseId);
  const visits = new Set(charge.encounterId ? [charge.encounterId] : own?.encounterIds);
  const chargeIds = batches
    .filter(({ encounterIds }) => encounterIds.some((id) => visits.has(id)))
    .map(({ chargeId }) => chargeId)
    .filter(isNonBlankText);
  const ofBatches = await stores.charges.getMany([...new Set(chargeIds)]);
  return [...ofBatches.values(), ...(await stores.charges.listByEncounters([...visits]))];
}

/** Both shares may be one client's by now: somebody entered an owner twice, and merged the two. */
function isOtherShare(other: Charge, { ownerSplitGroupId }: Charge): boolean {
  return Boolean(ownerSplitGroupId) && other.ownerSplitGroupId === ownerSplitGroupId && isInForce(other);
}

interface NoteWriters {
  ledger: ChargeLedger;
  records: Pick<RecordWriters, 'notasFiscais'>;
}

/** Gives up a note that bills something else than its charge does by now, and says why. Undefined where it is true. */
export async function rejectOutdated(
  nota: NotaFiscal,
  { ledger, records }: NoteWriters,
): Promise<string | undefined> {
  const billed = await ledger.read(nota.chargeId);
  // One that is out may be authorised: rejected here, its charge would get a second invoice.
  const motivoRejeicao = billed && !isNoteOut(nota) && findOutdated(nota, balanceOfCharge(billed));
  if (!motivoRejeicao) return undefined;
  await reject(nota, motivoRejeicao, records);
  return motivoRejeicao;
}

/**
 * Gives up what was never sent for the next note of the same charge, the only way to correct a mistyped draft. False
 * where the note stands.
 */
export async function giveWay(nota: NotaFiscal, charge: Charge, writers: NoteWriters): Promise<boolean> {
  if (await rejectOutdated(nota, writers)) return true;
  if (nota.chargeId !== charge.id || isNoteOut(nota)) return false;
  await reject(nota, 'Substituída por outra nota da mesma cobrança.', writers.records);
  return true;
}

async function reject(
  nota: NotaFiscal,
  motivoRejeicao: string,
  records: NoteWriters['records'],
): Promise<void> {
  const rejected = { status: 'rejected', motivoRejeicao, codigoErro: null } as const;
  await records.notasFiscais.change(nota.id, (stored = nota) => ({ ...stored, ...rejected }));
}

export function refuseSecondInvoice({ id }: Charge, standing: NotaFiscal): never {
  return refuse(
    standing.chargeId === id
      ? 'Esta cobrança já possui nota fiscal ativa e não pode ser emitida novamente.'
      : `O que esta cobrança cobra já está na ${nameNote(standing, ' ')}, de outra cobrança. Cancele essa nota antes de emitir outra.`,
  );
}
