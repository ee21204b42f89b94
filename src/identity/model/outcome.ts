/** What an operation answers when it did nothing, in words for the person who asked for it. */
export interface Refusal {
  readonly ok: false;
  readonly message: string;
}

export type Outcome<Success = object> = ({ readonly ok: true } & Success) | Refusal;

export function refuse(message: string): Refusal {
  return { ok: false, message };
}
