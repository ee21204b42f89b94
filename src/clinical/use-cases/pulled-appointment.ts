/*
 * Builds a complete appointment from a record whose fields may be missing or of the wrong type.
 * Each field is read by its kind and gets a default where it is unusable, so one without type or
 * length becomes a 'consultation' of 60 minutes. The time of the last change is settled first,
 * because the start and the creation time fall back on it.
 */
import { keyOr, numberOr, readFields, textOr } from '@/lib/stored-values.ts';
import {
  firstNonBlankText,
  isNonBlankText,
  optionalString,
  type PlainObject,
  storedFields,
} from '@/lib/values.ts';
import { AGENDA_STATUS_LABELS, AGENDA_TYPE_LABELS, type AgendaAppointment } from '../model/appointment.ts';

/** What another device sent, made whole: the list drops entries that no screen could show. */
export function readPulledAppointment(record: PlainObject): AgendaAppointment {
  const sent = storedFields<AgendaAppointment>(record);
  // A deletion sent without `updatedAt` counts from its own time; the present is used only when
  // both are blank.
  const updatedAt = firstNonBlankText(sent.updatedAt, sent.deletedAt) || new Date().toISOString();
  return {
    ...readFields(sent, ['id', 'title', 'clientId', 'clientName'], readText),
    ...readFields(sent, ['location', 'responsibleName', 'notes'], readText),
    ...readFields(sent, ['animalIds', 'animalNames', 'originServiceIds'], readTextList),
    ...readFields(sent, ['endAt', 'encounterId', 'originEncounterId'], optionalString),
    type: keyOr(AGENDA_TYPE_LABELS, sent.type, 'consultation'),
    status: keyOr(AGENDA_STATUS_LABELS, sent.status, 'scheduled'),
    startAt: textOr(sent.startAt, updatedAt),
    durationMinutes: numberOr(sent.durationMinutes, 60),
    createdAt: textOr(sent.createdAt, updatedAt),
    updatedAt,
    ...(isNonBlankText(sent.deletedAt) && { deletedAt: sent.deletedAt }),
  };
}

function readText(value: unknown): string {
  return textOr(value);
}

/**
 * One entry that isn't text empties the whole list: ['a1', 7] gives [].
 */
function readTextList(value: unknown): string[] {
  return Array.isArray(value) && value.every((entry) => typeof entry === 'string') ? value : [];
}
