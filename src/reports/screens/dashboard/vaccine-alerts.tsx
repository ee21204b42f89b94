/*
 * Lists vaccine boosters that are late or coming up and offers a WhatsApp reminder to each
 * animal's owner. While told to wait, it shows the card with placeholders and leaves DueBoosters
 * unmounted, so the live reads of vaccines, animals and clients do not begin. Vaccines and animals
 * decide the list; clients only add name and phone, so rows can appear before them.
 */
import { useMemo } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { WhatsAppButton } from '@/app/whatsapp-button.tsx';
import { VACCINES } from '@/clinical/widgets/live-vaccines.ts';
import { pluralize } from '@/lib/formats.ts';
import { buildWhatsAppLink } from '@/lib/whatsapp.ts';
import { ANIMALS, CLIENTS } from '@/patients/widgets/live-patients.ts';
import { type DueBooster, listDueBoosters } from '@/reports/model/due-boosters.ts';
import { buildVaccineReminderMessage } from '@/reports/model/reminders.ts';
import { Badge, EmptyState } from '@/ui/index.ts';
import { MonitoringList } from './monitoring-list.tsx';

const CARD = {
  eyebrow: 'Vacinas',
  title: 'Alertas vacinais',
  description: 'Próximos reforços e vencimentos.',
};

interface VaccineAlertsProps {
  today: string;
  /** Ten years of vaccinations are read behind the rest. */
  isWaiting: boolean;
}

export function VaccineAlerts({ today, isWaiting }: VaccineAlertsProps) {
  // Hooks must not be called conditionally, so the wait works by not mounting the component that
  // calls them.
  if (!isWaiting) return <DueBoosters today={today} />;
  return (
    <MonitoringList {...CARD} entries={undefined} empty={null}>
      {() => null}
    </MonitoringList>
  );
}

function DueBoosters({ today }: Pick<VaccineAlertsProps, 'today'>) {
  const vaccines = useLiveRecords(VACCINES);
  const { records: animals } = useLiveRecords(ANIMALS);
  const { records: clients } = useLiveRecords(CLIENTS);
  // Undefined until vaccines and animals are both there, which keeps the placeholders up. A new
  // `today` recomputes the list even if no record has changed.
  const boosters = useMemo(
    () => vaccines.records && animals && listDueBoosters(vaccines.records, animals, today),
    [vaccines.records, animals, today],
  );
  // A failure counts only while there are no records; those already read stay in view. The empty
  // array passed on below then makes MonitoringList show the `empty` slot, which holds the retry.
  const hasFailed = vaccines.hasFailed && !vaccines.records;
  // Goes from booster to animal to client. If the animal is not found, the id sought is undefined
  // and no owner results.
  const ownerOf = ({ animalId }: DueBooster) => {
    const animal = animals?.find(({ id }) => id === animalId);
    return clients?.find(({ id }) => id === animal?.clientId);
  };
  return (
    <MonitoringList
      {...CARD}
      entries={hasFailed ? [] : boosters}
      empty={
        hasFailed ? (
          <ReadingFailure records="as vacinas" onRetry={vaccines.reload} />
        ) : (
          <EmptyState
            title="Sem pendências"
            description="Nenhum reforço vacinal previsto para os próximos 30 dias."
          />
        )
      }
    >
      {(booster) => <Booster booster={booster} owner={ownerOf(booster)} />}
    </MonitoringList>
  );
}

interface BoosterProps {
  booster: DueBooster;
  /**
   * Undefined while the clients are unread or none matches; the name then drops out of the detail
   * line.
   */
  owner: { name: string; phone: string } | undefined;
}

function Booster({ booster, owner }: BoosterProps) {
  const { animalName, vaccineName, daysUntil } = booster;
  const detail = [vaccineName, owner?.name].filter(Boolean).join(' · ');
  // The sign only picks the wording and tone: -3 gives 3 days marked as late in danger, while 0
  // and 5 are plain counts in the warning tone.
  const days = pluralize(Math.abs(daysUntil), 'dia', 'dias');
  return (
    <>
      <div>
        <b title={animalName}>{animalName}</b>
        <span title={detail}>{detail}</span>
      </div>
      <Badge size="sm" tone={daysUntil < 0 ? 'danger' : 'warning'}>
        {daysUntil < 0 ? `${days} em atraso` : days}
      </Badge>
      <WhatsAppButton
        link={buildWhatsAppLink(owner?.phone, buildVaccineReminderMessage(booster, owner?.name ?? ''))}
        label={`Enviar lembrete da vacina de ${animalName} pelo WhatsApp`}
        isIcon
      />
    </>
  );
}
