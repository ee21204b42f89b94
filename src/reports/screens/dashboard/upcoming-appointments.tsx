import { WhatsAppButton } from '@/app/whatsapp-button.tsx';
import type { AgendaAppointment } from '@/clinical/model/appointment.ts';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { buildWhatsAppLink } from '@/lib/whatsapp.ts';
import type { Client } from '@/patients/model/client.ts';
import { buildAppointmentReminderMessage, nameAppointmentType } from '@/reports/model/reminders.ts';
import { EmptyState } from '@/ui/index.ts';
import { MonitoringList } from './monitoring-list.tsx';

interface UpcomingAppointmentsProps {
  appointments: readonly AgendaAppointment[] | undefined;
  clients: ReadonlyMap<string, Client> | undefined;
}

export function UpcomingAppointments({ appointments, clients }: UpcomingAppointmentsProps) {
  return (
    <MonitoringList
      eyebrow="Agenda"
      title="Próximos agendamentos"
      description="Próximos 7 dias."
      entries={appointments}
      empty={<EmptyState title="Sem agendamentos" description="Nenhum agendamento nos próximos 7 dias." />}
    >
      {(appointment) => {
        const { title, clientName, animalNames, startAt, clientId } = appointment;
        const who = [nameAppointmentType(appointment), clientName || MISSING_VALUE, animalNames.join(', ')]
          .filter(Boolean)
          .join(' · ');
        return (
          <>
            <div>
              <b title={title}>{title}</b>
              <span title={who}>{who}</span>
            </div>
            <div className="monitoring-list__time">
              <b>{showTime(startAt)}</b>
              <span>{showDate(startAt)}</span>
            </div>
            <WhatsAppButton
              link={buildWhatsAppLink(
                clients?.get(clientId)?.phone,
                buildAppointmentReminderMessage(appointment),
              )}
              label={`Enviar lembrete do compromisso para ${clientName} pelo WhatsApp`}
              isIcon
            />
          </>
        );
      }}
    </MonitoringList>
  );
}
