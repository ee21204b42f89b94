/*
 * Checks which warnings stand in the questions asked before a visit is finalized or sent to a
 * batch. Visits are built with just the fields that the questions read, and the description is
 * searched for the sentence that should or shouldn't be there. The warnings concern the year, the
 * client, the owners who share a bill and a payment by someone else.
 */
import { anAnimal } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { addDays, todayLocalDate } from '@/lib/dates.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { askToFinalize, askToSendToBatch } from './closing-question.ts';

it.each([
  { days: -1, asked: false },
  { days: -90, asked: false },
  // Yesterday, as last year is still written in January.
  { days: -366, asked: true },
])('asks for the year of a visit $days days from today before it is closed: $asked', ({ days, asked }) => {
  // Counted from today, for the question compares the visit with the current day; a fixed date
  // would change the outcome as time passes.
  const encounterDate = `${addDays(todayLocalDate(), days)}T17:00`;
  // Due on the day of the visit, so that the due date is as old as the visit and its year is
  // questioned along with it.
  const installments = [{ amount: 100, dueAt: encounterDate.slice(0, 10) }];
  const visit = {
    encounterDate,
    clientId: 'ana',
    clientName: 'Ana',
    animals: [],
    total: 100,
    owedBy: [],
  };
  const plans = [
    { receivedNow: 0, openAmount: 100, installments },
    // A PIX of that day counts as received then.
    { receivedNow: 100, openAmount: 0, installments },
  ];
  const questions = plans.map((plan) => askToFinalize(visit, plan));
  for (const { description } of questions)
    expect(description.includes('Confira o ano do vencimento')).toBe(asked);
  // The year comes before the other warnings, so the description has to start with it, for a batch
  // as well.
  for (const { description } of [...questions, askToSendToBatch(visit)])
    expect(description.startsWith('Confira o ano: o atendimento é de ')).toBe(asked);
});

it('points out whose horse it is where the bill would go to another client', () => {
  const ask = (known: Partial<Animal>) => {
    const animals = [anAnimal({ name: 'Lua', clientId: 'ana', clientName: 'Ana', ...known })];
    const visit = { encounterDate: todayLocalDate(), clientId: 'beto', clientName: 'Beto', animals };
    return askToSendToBatch(visit).description;
  };
  expect(ask({})).toMatch(/^Confira o cliente: Lua hoje é de Ana, e o atendimento está em nome de Beto\. /);
  // Beto owns half of Lua, so a bill in his name goes to no stranger, although the record's main
  // client is Ana.
  const ownerShares = ['ana', 'beto'].map((clientId) => ({ clientId, clientName: '', percent: 50 }));
  for (const known of [{ clientId: 'beto' }, { clientId: '' }, { ownerShares }])
    expect(ask(known)).not.toContain('Confira');
});

it('names the owners among whom the bill of one client is split once its visit is corrected', () => {
  // Names serve as client ids too, so that owedBy below can list them as they are.
  const ownerShares = ['Ana', 'Beto'].map((name) => ({ clientId: name, clientName: name, percent: 50 }));
  const horse = anAnimal({ clientId: 'Ana', clientName: 'Ana', ownerShares });
  const ask = (animals: Animal[], owedBy: string[]) => {
    const visit = { encounterDate: todayLocalDate(), clientId: 'Ana', clientName: 'Ana', total: 100 };
    const plan = { receivedNow: 0, openAmount: 100, installments: [] };
    return askToFinalize({ ...visit, animals, owedBy }, plan).description;
  };
  expect(ask([horse], ['Ana'])).toContain('será dividida entre Ana e Beto. ');
  // No question where no earlier bill is owed, where both owners were asked before, where two
  // animals were seen, or for the animal without the shares set above.
  const asksNothing = [
    ask([horse], []),
    ask([horse], ['Ana', 'Beto']),
    ask([horse, horse], ['Ana']),
    ask([anAnimal({})], ['Ana']),
  ];
  for (const description of asksNothing) expect(description).not.toContain('dividida');
});

it('points out that what one client has paid goes to another one with a corrected visit', () => {
  const visit = { encounterDate: todayLocalDate(), clientId: 'ana', clientName: 'Ana', animals: [] };
  // The payer varies while the visit stays Ana's: money from Beto would change hands, her own
  // would not.
  const ask = (clientId: string, clientName: string) =>
    askToSendToBatch({ ...visit, paidBy: { clientId, clientName } }).description;
  expect(ask('beto', 'Beto')).toMatch(/^Confira o pagamento: o que Beto já pagou passa a valer para Ana\. /);
  expect(ask('ana', 'Ana')).not.toContain('Confira');
});
