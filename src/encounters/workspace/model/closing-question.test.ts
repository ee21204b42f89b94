import { expect, it } from 'vitest';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import { askToFinalize, askToSendToBatch } from './closing-question.ts';

it.each([
  { days: -1, asked: false },
  { days: -90, asked: false },
  // Yesterday, as last year is still written in January.
  { days: -366, asked: true },
])('asks for the year of a visit $days days from today before it is closed: $asked', ({ days, asked }) => {
  const encounterDate = `${addDays(todayLocalDate(), days)}T17:00`;
  const installments = [{ amount: 100, dueAt: encounterDate.slice(0, 10) }];
  const plan = { receivedNow: 0, openAmount: 100, installments };
  const finalizing = askToFinalize({ encounterDate, total: 100 }, plan);
  expect(finalizing.description.includes('Confira o ano do vencimento')).toBe(asked);
  for (const { description } of [finalizing, askToSendToBatch({ encounterDate })])
    expect(description.startsWith('Confira o ano: o atendimento é de ')).toBe(asked);
});
