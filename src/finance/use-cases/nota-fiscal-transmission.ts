import type { CompanyProfile } from '@/admin/model/company-profile.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { isAnonymizedClient } from '@/patients/model/anonymized-client.ts';
import type { RecordWriters, Stores } from '@/store/types.ts';
import type { NotaFiscal } from '../model/fiscal.ts';
import { canTransmitNote, findStandingNote, isNoteOut, takerOf } from '../model/nota-fiscal-rules.ts';
import { listInvoicesOf, refuseSecondInvoice, rejectOutdated } from './charge-invoices.ts';
import type { ChargeLedger } from './charge-ledger.ts';
import type { NfseService, TransmitResult } from './nfse-service.ts';

export interface NotaFiscalTransmissionDependencies {
  stores: Pick<
    Stores,
    'notasFiscais' | 'notasFiscaisItems' | 'fiscalConfig' | 'charges' | 'batchCloses' | 'clients'
  >;
  records: Pick<RecordWriters, 'notasFiscais'>;
  /** Its transaction goes over the notes as well. */
  ledger: ChargeLedger;
  nfse: NfseService;
  loadCompanyProfile: () => CompanyProfile;
  isOnline: () => boolean;
}

interface TransmitInput {
  notaId: string;
  /** Typed for this one attempt; it is kept nowhere. */
  certificatePassword: string;
  user: UserSnapshot | null;
}

interface CancelInput extends TransmitInput {
  motivo: string;
}

/** Takes a note from its draft to the authorised invoice, and from there to a cancelled one. */
export class NotaFiscalTransmission {
  private readonly deps: NotaFiscalTransmissionDependencies;

  constructor(deps: NotaFiscalTransmissionDependencies) {
    this.deps = deps;
  }

  /** Without a connection the note waits until somebody sends it again: nobody keeps the password. */
  transmit({ notaId, certificatePassword, user }: TransmitInput) {
    return answer(async () => {
      const { stores, nfse, loadCompanyProfile, isOnline } = this.deps;
      if (!can(user, 'fiscal.nota.transmit'))
        refuse('Somente Administrador ou Master pode transmitir nota fiscal.');
      const config = await stores.fiscalConfig.getConfig();
      if (!config) return refuse('Configuração fiscal não encontrada.');
      if (!certificatePassword.trim()) refuse('Informe a senha do certificado para transmitir a nota.');
      const goesOut = isOnline();
      const nota = await this.startTransmission(notaId, goesOut);
      if (!goesOut) return { outcome: 'waiting' as const, nota };
      const result = await nfse.transmit({
        nota,
        items: await stores.notasFiscaisItems.listByNota(notaId),
        config,
        company: loadCompanyProfile(),
        certificatePassword,
      });
      const answered = await this.change(notaId, (stored) => {
        // Another window has sent it too: its invoice stays, or the charge would get a second one.
        const isAuthorized = stored.status === 'authorized' || stored.status === 'cancelled';
        return isAuthorized && !result.ok ? {} : outcomeOf(result);
      });
      if (!result.ok) return refuse(result.error);
      return { outcome: 'authorized' as const, nota: answered };
    });
  }

  cancel({ notaId, motivo, certificatePassword, user }: CancelInput) {
    return answer(async () => {
      if (!can(user, 'fiscal.nota.cancel'))
        refuse('Somente Administrador ou Master pode cancelar nota fiscal.');
      if (!motivo.trim()) refuse('Informe o motivo do cancelamento.');
      if (!certificatePassword.trim()) refuse('Informe a senha do certificado para cancelar a nota.');
      const nota = await this.deps.stores.notasFiscais.getById(notaId);
      if (nota?.status !== 'authorized') return refuse('Somente uma nota autorizada pode ser cancelada.');
      const result = await this.deps.nfse.cancel(nota, motivo, certificatePassword);
      if (!result.ok) return refuse(result.error);
      const cancelled = await this.change(notaId, () => ({
        status: 'cancelled',
        motivoCancelamento: motivo.trim(),
        dataCancelamento: new Date().toISOString(),
        protocolo: result.protocolo || nota.protocolo,
      }));
      return { nota: cancelled };
    });
  }

  private async startTransmission(notaId: string, goesOut: boolean): Promise<NotaFiscal> {
    const { stores, ledger } = this.deps;
    const started = await ledger.run(async () => {
      const nota = await stores.notasFiscais.getById(notaId);
      if (!nota || !canTransmitNote(nota)) return refuse('Esta nota não pode mais ser transmitida.');
      const outdated = await rejectOutdated(nota, this.deps);
      if (outdated) return outdated;
      const billed = await ledger.read(nota.chargeId);
      const standing = billed && findStandingNote(nota, await listInvoicesOf(billed.charge, stores));
      if (standing) refuseSecondInvoice(billed.charge, standing);
      const client = await stores.clients.getById(billed?.charge.clientId ?? nota.clientId);
      // What the law has the clinic keep of a forgotten client stands in the note alone.
      const isKnown = client && !client.deletedAt && !isAnonymizedClient(client);
      const sent = {
        ...nota,
        // Whom the charge bills by now, under the CPF they have by now: the one of the draft may be somebody else's.
        ...(isKnown && !isNoteOut(nota) && takerOf(client)),
        status: 'pending_transmission',
        wasSent: goesOut || isNoteOut(nota),
        updatedAt: new Date().toISOString(),
      } as const;
      // Stored here only: until the server has answered there is nothing to tell other devices.
      await stores.notasFiscais.upsert(sent);
      return sent;
    });
    // Refused only now: inside the transaction, the note would stay as it was.
    return typeof started === 'string' ? refuse(started) : started;
  }

  private change(notaId: string, change: (stored: NotaFiscal) => Partial<NotaFiscal>): Promise<NotaFiscal> {
    return this.deps.records.notasFiscais.change(notaId, (stored) =>
      stored ? { ...stored, ...change(stored) } : refuse('A nota fiscal foi excluída.'),
    );
  }
}

function outcomeOf(result: TransmitResult): Partial<NotaFiscal> {
  if (!result.ok) {
    return {
      status: result.retryable ? 'pending_transmission' : 'rejected',
      motivoRejeicao: result.error,
      codigoErro: result.codigoErro ?? null,
    };
  }
  const { ok: _ok, ...authorisation } = result;
  return {
    ...authorisation,
    status: 'authorized',
    dataAutorizacao: new Date().toISOString(),
    motivoRejeicao: null,
    codigoErro: null,
  };
}
