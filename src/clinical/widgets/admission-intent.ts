/** The patient of a visit that somebody wants to admit: the hospital's screen opens with it. */
export interface AdmissionIntent {
  /** Empty when the visit names no animal yet. */
  animalId: string;
  animalName: string;
  clientId: string;
  clientName: string;
  encounterId?: string;
  encounterNumber?: string;
}

let waiting: AdmissionIntent | null = null;

/** Takes the place of one that nobody has read. */
export function setAdmissionIntent(intent: AdmissionIntent): void {
  waiting = intent;
}

/** Once read it is gone: the form opens only the first time. */
export function consumeAdmissionIntent(): AdmissionIntent | null {
  const intent = waiting;
  waiting = null;
  return intent;
}
