import { createContext } from 'react';

export interface DateDraft {
  text: string;
  /** What was reported for it; another value from outside replaces the draft. */
  value: string;
  isLeft: boolean;
}

/** By the function that the form gave the field. */
export type UnreadableDates = Map<(value: string) => void, DateDraft>;

/**
 * What can't be read in the steps that a dialog has left. A step takes its fields along: back without its text, "20/01"
 * would be saved as no date.
 */
export const LeftDates = createContext<UnreadableDates | null>(null);
