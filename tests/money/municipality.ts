/*
 * Takes the place of the clinic's invoice service and remembers which invoices are valid. Sending
 * and cancelling both change that one map, and the search for second invoices reads it at the end,
 * tracing each invoice through its charge to the visits behind it.
 */
import { vi } from 'vitest';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import { NfseService, type TransmitResult } from '@/finance/use-cases/nfse-service.ts';
import type { SeededRandom } from '../support/clinic/random.ts';
import type { ClinicContainer } from '../support/clinic-container.ts';

/** Authorises invoices, refuses some, and now and then its answer gets lost. */
export class Municipality {
  private readonly clinic: ClinicContainer;
  private readonly valid = new Map<string, NotaFiscal>();

  constructor(clinic: ClinicContainer, random: SeededRandom) {
    this.clinic = clinic;
    vi.spyOn(NfseService.prototype, 'transmit').mockImplementation(async ({ nota }) => {
      // An invoice that is already valid is authorised again without a draw, so one whose answer
      // got lost succeeds when it is sent once more.
      const outcome = this.valid.has(nota.id) ? 'authorised' : random.pick(['authorised', 'refused', 'lost']);
      return this.answer(nota, outcome);
    });
    vi.spyOn(NfseService.prototype, 'cancel').mockImplementation(async ({ id }) => {
      this.valid.delete(id);
      return { ok: true, protocolo: 'C' };
    });
  }

  private answer(nota: NotaFiscal, outcome: 'authorised' | 'refused' | 'lost'): TransmitResult {
    if (outcome === 'refused') return { ok: false, error: 'CNPJ inválido', retryable: false };
    // Noted before the answer can get lost: the sender hears of a failure, yet the invoice counts.
    this.valid.set(nota.id, nota);
    if (outcome === 'lost') return { ok: false, error: 'Failed to fetch', retryable: true };
    const number = String(this.valid.size);
    return { ok: true, protocolo: number, codigoVerificacao: number, nfseNumero: number, xmlAutorizacao: '' };
  }

  /** Tax is due on each: a client gets one for a visit, by whichever charge it was billed. */
  async findSecondInvoices(): Promise<string[]> {
    const { charges, batchCloses } = this.clinic;
    const invoiced = new Map<string, string>();
    const second: string[] = [];
    for (const { id, chargeId, clientId } of this.valid.values()) {
      const charge = await charges.getById(chargeId);
      const batch = charge?.batchCloseId ? await batchCloses.getById(charge.batchCloseId) : undefined;
      for (const visitId of batch?.encounterIds ?? [charge?.encounterId ?? '']) {
        // The client is part of the key, since two owners may each have an invoice for one visit.
        const service = `${visitId} of ${clientId}`;
        if (invoiced.has(service))
          second.push(`${service} has the invoices ${invoiced.get(service)} and ${id}`);
        invoiced.set(service, id);
      }
    }
    return second;
  }
}
