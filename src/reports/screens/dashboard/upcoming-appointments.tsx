/*
 * Lists the appointments of the day's snapshot with their kind, client, animals and time, and
 * offers a WhatsApp reminder for each. The clients' phones and the animals used for the message
 * come from the same snapshot, so nothing more is read here. Without a snapshot, MonitoringList
 * shows its placeholders.
 */
import { WhatsAppButton } from '@/app/whatsapp-button.tsx';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { MISSING_VALUE } from '@/lib/formats.ts';
import { buildWhatsAppLink } from '@/lib/whatsapp.ts';
import { buildAppointmentReminderMessage, nameAppointmentType } from '@/reports/model/reminders.ts';
import { EmptyState } from '@/ui/index.ts';
import { MonitoringList } from './monitoring-list.tsx';
import type { DashboardState } from './use-dashboard.ts';

export function UpcomingAppointments({ day }: Pick<DashboardState, 'day'>) {
  return (
    <MonitoringList
      eyebrow="Agenda"
      title="Próximos agendamentos"
      description="Próximos 7 dias."
      entries={day?.upcomingAppointments}
      empty={<EmptyState title="Sem agendamentos" description="Nenhum agendamento nos próximos 7 dias." />}
    >
      {(appointment) => {
        const { title, clientName, animalNames, startAt, clientId } = appointment;
        // No animals join to an empty text, which the filter drops, so no separator is left
        // dangling. A missing client keeps its place with the missing-value mark.
        const who = [nameAppointmentType(appointment), clientName || MISSING_VALUE, animalNames.join(', ')]
          .filter(Boolean)
          .join(' · ');
        // The entries come from `day`, so it is present whenever a row renders; the check narrows
        // the type. Without a message the link is null.
        const reminder = day && buildAppointmentReminderMessage(appointment, day.animals);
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
              link={reminder ? buildWhatsAppLink(day.clients.get(clientId)?.phone, reminder) : null}
              label={`Enviar lembrete do compromisso para ${clientName} pelo WhatsApp`}
              isIcon
            />
          </>
        );
      }}
    </MonitoringList>
  );
}
