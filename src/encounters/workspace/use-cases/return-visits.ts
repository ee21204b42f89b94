import {
  type AppointmentForm,
  buildAgendaAppointment,
  validateAppointmentForm,
} from '@/clinical/model/agenda.ts';
import { type AgendaAppointment, returnIdOf } from '@/clinical/model/appointment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import type { Stores } from '@/store/types.ts';
import { buildReturnForm, isReturnAhead, type ReturnProposal } from '../model/return-form.ts';

/** The agenda, as far as returns need it. */
export interface ReturnAgenda {
  loadAgendaAppointments(): Promise<readonly AgendaAppointment[]>;
  changeAgendaAppointment(
    id: string,
    change: (stored: AgendaAppointment | undefined) => AgendaAppointment,
  ): Promise<unknown>;
}

export interface VisitNumbers {
  isEncounterNumberConfirmed(encounterId: string): Promise<boolean>;
}

/** The next appointment that some services ask for. */
export class ReturnVisits {
  private readonly stores: Pick<Stores, 'encounterItems' | 'serviceRecords'>;
  private readonly agenda: ReturnAgenda;
  private readonly numbers: VisitNumbers;

  constructor(
    stores: Pick<Stores, 'encounterItems' | 'serviceRecords'>,
    agenda: ReturnAgenda,
    numbers: VisitNumbers,
  ) {
    this.stores = stores;
    this.agenda = agenda;
    this.numbers = numbers;
  }

  /** Nothing where no billed service asks for it. */
  async propose(encounter: Encounter): Promise<{ proposal: ReturnProposal | null }> {
    const serviceIds = await this.listServices(encounter.id);
    if (serviceIds.length === 0) return { proposal: null };
    const ahead = (await this.listReturns(encounter.id)).find(isReturnAhead);
    const isNumberConfirmed = await this.numbers.isEncounterNumberConfirmed(encounter.id);
    const form = buildReturnForm(encounter, ahead, isNumberConfirmed);
    return { proposal: { encounterId: encounter.id, form, serviceIds } };
  }

  schedule({ encounterId, serviceIds }: ReturnProposal, form: AppointmentForm) {
    return answer(async () => {
      refuseErrors(validateAppointmentForm(form));
      // The agenda knows one return for each visit: an earlier one that is over would be written over.
      for (const past of (await this.listReturns(encounterId)).filter((each) => !isReturnAhead(each))) {
        await this.agenda.changeAgendaAppointment(past.id, (stored = past) => ({
          ...stored,
          originEncounterId: null,
        }));
      }
      const id = form.id || (await this.findFreeId(encounterId));
      await this.agenda.changeAgendaAppointment(id, (stored) => ({
        ...buildAgendaAppointment(form, stored ?? null, id),
        originEncounterId: encounterId,
        originServiceIds: serviceIds,
      }));
      return {};
    });
  }

  private async findFreeId(encounterId: string): Promise<string> {
    const taken = new Set((await this.agenda.loadAgendaAppointments()).map(({ id }) => id));
    const first = returnIdOf(encounterId);
    let id = first;
    for (let next = 2; taken.has(id); next += 1) id = `${first}_${next}`;
    return id;
  }

  private async listServices(encounterId: string): Promise<string[]> {
    const items = await this.stores.encounterItems.listByEncounter(encounterId);
    const billed = items.filter(({ type }) => type === 'service').map((item) => item.catalogItemId);
    const services = await Promise.all(
      [...new Set(billed)].map((id) => this.stores.serviceRecords.getById(id)),
    );
    return services.flatMap((service) => (service?.workflowGrid === 'agendamento' ? [service.id] : []));
  }

  private async listReturns(encounterId: string): Promise<AgendaAppointment[]> {
    const appointments = await this.agenda.loadAgendaAppointments();
    return appointments.filter(({ originEncounterId }) => originEncounterId === encounterId);
  }
}
