/*
 * Creates the draft of a service invoice for a charge and assigns its number. After the user
 * check, the rest runs in one ledger transaction: configuration and form are checked, earlier
 * notes for the same services give way or block the draft, and then the note, its item and the
 * next number are stored. Refusals reach the caller as answers.
 */
import type { UserSnapshot } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import { balanceOfCharge } from '../model/charge-balance.ts';
import { parseFiscalRate } from '../model/fiscal-config-form.ts';
import {
  buildNotaFiscalDraft,
  findDraftRefusal,
  isNoteActive,
  type NotaFiscalDraftForm,
} from '../model/nota-fiscal-rules.ts';
import { isInForce } from '../model/supersession.ts';
import { giveWay, listInvoicesOf, refuseSecondInvoice } from './charge-invoices.ts';
import type { ChargeLedger } from './charge-ledger.ts';

export interface NotaFiscalDraftDependencies {
  stores: Pick<Stores, 'notasFiscais' | 'fiscalConfig' | 'charges' | 'batchCloses' | 'clients'>;
  records: Pick<RecordWriters, 'notasFiscais' | 'notasFiscaisItems'>;
  /** Its transaction goes over all that is read here: two windows would else give two notes one number. */
  ledger: ChargeLedger;
}

/** Drafts the service invoice of a charge. It gets its number here; the server hears of it when it is sent. */
export class CreateNotaFiscalDraftUseCase {
  private readonly deps: NotaFiscalDraftDependencies;

  constructor(deps: NotaFiscalDraftDependencies) {
    this.deps = deps;
  }

  execute({ form, user }: { form: NotaFiscalDraftForm; user: UserSnapshot | null }) {
    return answer(async () => {
      const refusal = findDraftRefusal(user);
      if (refusal) refuse(refusal);
      return this.deps.ledger.run(() => this.draft(form));
    });
  }

  private async draft(form: NotaFiscalDraftForm) {
    const { stores, records, ledger } = this.deps;
    const config = await stores.fiscalConfig.getConfig();
    if (!config) return refuse('Configure o módulo fiscal antes de emitir notas.');
    if (!config.nfseEnabled) refuse('NFS-e não está habilitada nas configurações fiscais.');
    const errors = validateDraftForm(form);
    // The validator returns a key for every field, undefined where the field is fine, so the
    // values have to be looked at and not the number of keys.
    if (Object.values(errors).some(Boolean))
      refuse('Revise os campos obrigatórios da emissão fiscal.', { errors });
    const billed = await ledger.read(form.chargeId);
    if (!billed || !isInForce(billed.charge)) return refuse('Cobrança selecionada não encontrada.');
    // The note is built from the charge as worked out from its installments, payments and credits,
    // not from the stored copy.
    const { charge } = balanceOfCharge(billed);
    // Unsent notes of this charge are rejected to make room, and so are outdated ones of related
    // charges. The first active note that can't give way stops the draft, since the same services
    // would be invoiced twice.
    for (const standing of (await listInvoicesOf(charge, stores)).filter(isNoteActive)) {
      if (!(await giveWay(standing, charge, this.deps))) refuseSecondInvoice(charge, standing);
    }
    const client = await stores.clients.getById(charge.clientId);
    if (!client || client.deletedAt) return refuse('Cliente da cobrança não encontrado.');
    const aliquotaIss = parseFiscalRate(form.aliquotaIss);
    if (aliquotaIss <= 0) refuse('Informe uma alíquota ISS válida.');

    const now = new Date().toISOString();
    // Other devices number their notes too.
    const lastNumber = await stores.notasFiscais.getLastNfseNumber(config.nfseSerie);
    // The higher of the two wins, so that no number is used again. With 12 configured and 14 as
    // the last stored, max(12, 15) gives 15, and 16 is saved as the next; with 20 configured, it
    // stays 20.
    const number = Math.max(config.nfseNextNumber, lastNumber + 1);
    const { nota, item } = buildNotaFiscalDraft({ charge, client, config, form, aliquotaIss, number, now });
    await stores.notasFiscais.upsert(nota);
    await records.notasFiscaisItems.put(item);
    // Must share the transaction with the note: a number that was used but not moved on would be
    // offered again to the next draft.
    await stores.fiscalConfig.saveConfig({ ...config, nfseNextNumber: number + 1, updatedAt: now });
    return { nota };
  }
}

/**
 * Gives one message per missing field under the field's own name, for the form to show. A
 * discriminacao of nothing but spaces counts as missing.
 */
function validateDraftForm(form: NotaFiscalDraftForm) {
  return {
    chargeId: form.chargeId ? undefined : 'Selecione a cobrança de origem da nota fiscal.',
    competencia: form.competencia ? undefined : 'Informe a competência da nota fiscal.',
    discriminacao: form.discriminacao.trim() ? undefined : 'Informe a discriminação do serviço prestado.',
  };
}
