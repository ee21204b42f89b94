/*
 * Writes the Portuguese messages that remind a client of an overdue charge, an appointment or a
 * vaccine booster. Each message opens with the same greeting, and optional parts bring their own
 * leading space, so that leaving one out doesn't disturb the sentence. Nothing is sent from here:
 * callers get text, or null for an appointment that needs no reminder.
 */
import { AGENDA_TYPE_LABELS, type AgendaAppointment } from '@/clinical/model/appointment.ts';
import { showDate, showTime } from '@/clinical/model/shown-dates.ts';
import { formatCurrencyBRL, MISSING_VALUE } from '@/lib/formats.ts';
import { isNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { isOfAnotherClient } from '@/patients/model/owner-shares.ts';
import type { OverdueChargeRow } from './dashboard-snapshot.ts';
import type { DueBooster } from './due-boosters.ts';

export function buildChargeReminderMessage(
  charge: Pick<
    OverdueChargeRow,
    'clientName' | 'remaining' | 'installmentLabel' | 'documentLabel' | 'dueDay'
  >,
): string {
  const { installmentLabel, documentLabel } = charge;
  // An empty label stays an empty string, so no empty brackets appear; "Parcela 2/3" becomes "
  // (Parcela 2/3)".
  const installment = installmentLabel && ` (${installmentLabel})`;
  const document = documentLabel === MISSING_VALUE ? '' : ` referente a ${documentLabel}`;
  return `${greet(charge.clientName)}Passando um lembrete: o valor de ${formatCurrencyBRL(charge.remaining)}${installment}${document} venceu em ${showDate(charge.dueDay)}. Se já tiver sido pago, pode desconsiderar. Qualquer dúvida, estou à disposição.`;
}

/**
 * Asks nobody about a horse that has died since it was booked, or is another client's by now: a round of deworming stands
 * in the agenda for months. Null where that was the only one.
 */
export function buildAppointmentReminderMessage(
  appointment: Pick<
    AgendaAppointment,
    'clientId' | 'clientName' | 'type' | 'animalIds' | 'animalNames' | 'startAt'
  >,
  animals: ReadonlyMap<string, Animal>,
): string | null {
  const { clientId, clientName, animalIds, animalNames, startAt } = appointment;
  // Names and ids are matched by position, so both lists must keep the same order. An animal that
  // isn't in the map stays in, as nothing is known against it.
  const expected = animalNames.filter((_name, at) => {
    const animal = animals.get(animalIds[at] ?? '');
    return !animal || (animal.status !== 'obito' && !isOfAnotherClient(animal, clientId));
  });
  // An appointment booked without any names still gets its message; only a list that has lost all
  // its names gives null. Blank names count as expected here and are dropped from the text
  // afterwards.
  if (expected.length === 0 && animalNames.length > 0) return null;
  const named = expected.filter(isNonBlankText).join(', ');
  return `${greet(clientName)}Lembrete do seu compromisso: ${nameAppointmentType(appointment)}${named && ` do(a) ${named}`} em ${showDate(startAt)} às ${showTime(startAt)}. Podemos confirmar?`;
}

export function buildVaccineReminderMessage(booster: DueBooster, clientName: string): string {
  // A booster due today has 0 days left and still reads "vence em"; from -1 on it reads "venceu
  // em".
  const due = booster.daysUntil < 0 ? 'venceu em' : 'vence em';
  return `${greet(clientName)}Lembrete: a vacina ${booster.vaccineName} do(a) ${booster.animalName} ${due} ${showDate(booster.dueDay)}. Podemos agendar o reforço?`;
}

/** A newer version may know more types. */
export function nameAppointmentType({ type }: Pick<AgendaAppointment, 'type'>): string {
  return AGENDA_TYPE_LABELS[type] ?? type;
}

function greet(clientName: string): string {
  const name = clientName.trim();
  // Both forms end in a space, because the callers put their sentence right behind it.
  return name === '' || name === MISSING_VALUE ? 'Olá! ' : `Olá, ${name}! `;
}
