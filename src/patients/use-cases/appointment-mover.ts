import type { AgendaAppointment } from '@/clinical/model/agenda.ts';
import type { ClientLinkMove } from './client-link-mover.ts';

/** The agenda as other modules see it. It writes in transactions of its own: call it outside any other. */
export interface ClientMergeAgendaPort {
  loadAgendaAppointments(): Promise<readonly AgendaAppointment[]>;
  upsertAgendaAppointment(appointment: AgendaAppointment): Promise<unknown>;
}

/** Gives how many appointments now belong to the other client. */
export async function moveAppointments(
  agenda: ClientMergeAgendaPort,
  { sourceId, target }: Pick<ClientLinkMove, 'sourceId' | 'target'>,
): Promise<number> {
  const appointments = await agenda.loadAgendaAppointments();
  const moved = appointments.filter(({ clientId }) => clientId === sourceId);
  for (const appointment of moved) {
    await agenda.upsertAgendaAppointment({
      ...appointment,
      clientId: target.id,
      clientName: target.name,
      updatedAt: new Date().toISOString(),
    });
  }
  return moved.length;
}
