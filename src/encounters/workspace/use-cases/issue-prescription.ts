import type { AuditWriter } from '@/audit/model/event.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { answer, refuse } from '@/lib/refusal.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import { type PrescriptionSource, writePrescription } from '../model/prescription-form.ts';
import { checkControlledDuration, validatePrescription } from '../model/prescription-rules.ts';

export interface IssuePrescriptionInput extends Omit<PrescriptionSource, 'veterinarian'> {
  /**
   * Called at once when nothing speaks against the prescription: only while the click is still being handled does
   * the browser let a print window open.
   */
  onAccepted?: () => void;
}

interface IssuePrescriptionDependencies {
  stores: Pick<Stores, 'prescriptions'>;
  records: Pick<RecordWriters, 'prescriptions'>;
  audit: AuditWriter;
  /** Over prescriptions. */
  transaction: TransactionRunner;
  getCurrentUser: () => UserSnapshot | null;
}

/** Hands out a prescription: what was typed gets its number and stands from then on. */
export class IssuePrescriptionUseCase {
  private readonly deps: IssuePrescriptionDependencies;

  constructor(deps: IssuePrescriptionDependencies) {
    this.deps = deps;
  }

  execute({ onAccepted, ...input }: IssuePrescriptionInput) {
    return answer(async () => {
      const veterinarian = this.requireVeterinarian();
      const written = writePrescription({ ...input, veterinarian }, new Date().toISOString());
      const findings = validatePrescription(written);
      if (findings.some(({ severity }) => severity === 'impeditivo')) {
        refuse('A receita não atende às exigências da Resolução CFMV 1.318/2020.', {
          errors: Object.fromEntries(findings.map(({ field, message }) => [field, message])),
        });
      }
      onAccepted?.();
      const prescription = await this.deps.transaction.run(() => this.store(written));
      return { prescription, warnings: [...findings, ...checkControlledDuration(prescription)] };
    });
  }

  private requireVeterinarian(): UserSnapshot {
    const user = this.deps.getCurrentUser();
    if (!can(user, 'atendimentos.prescription.issue')) {
      refuse('Você não tem permissão para emitir receituário.');
    }
    if (!user || !isNonBlankText(user.crmv)) {
      refuse(
        'A prescrição é ato privativo do médico-veterinário: é necessário CRMV cadastrado no seu usuário para emitir receita.',
      );
    }
    return user;
  }

  private async store(written: Prescription): Promise<Prescription> {
    const { records, audit } = this.deps;
    const prescriptionNumber = await this.proximoNumero(written.issuedAt);
    const prescription = await records.prescriptions.put({
      ...written,
      prescriptionNumber,
    });
    const { id, kind, encounterId, animalId, clientId, items } = prescription;
    await audit.capture({
      entityName: 'prescription',
      entityId: id,
      eventType: 'prescription.issued',
      actor: { id: prescription.veterinarianId },
      occurredAt: prescription.issuedAt,
      origin: 'web',
      module: 'atendimentos',
      syncStatus: 'queued',
      sensitivity: 'restricted',
      retentionClass: 'regulated',
      payload: {
        prescriptionNumber,
        kind,
        encounterId,
        animalId,
        clientId,
        crmv: prescription.veterinarianCrmv,
        medicamentos: items.map(({ drugName }) => drugName),
      },
    });
    return prescription;
  }

  /** "REC-2026-00042", by the year in UTC. Read in the transaction that takes it, so that no two windows get one. */
  private async proximoNumero(issuedAt: string): Promise<string> {
    const year = issuedAt.slice(0, 4);
    const sequence = (await this.deps.stores.prescriptions.maxNumberForYear(year)) + 1;
    return `REC-${year}-${String(sequence).padStart(5, '0')}`;
  }
}
