/*
 * Checks that takeLaterEdits carries later edits of an archived duplicate over to the kept entry,
 * and that a second run changes nothing in the notes.
 */
import { aClient } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { takeLaterEdits } from './client-merge.ts';

it('keeps the number that a colleague replaced on the archived entry without knowing of the merge', () => {
  const kept = aClient({
    ...{ phone: '11988110000', whatsapp: true, notes: 'Paga no dia 5' },
    fieldHlc: { phone: '1', notes: '1' },
  });
  // Clock "3" beats the "1" of the kept entry, so the new phone wins together with its whatsapp
  // flag. The emptied notes don't erase the kept ones, which gain a line with the replaced number.
  const archived = aClient({
    ...{ phone: '11933440000', whatsapp: false, notes: '' },
    fieldHlc: { mergedIntoId: '2', phone: '3', notes: '3' },
  });
  const completed = takeLaterEdits(kept, archived);
  expect(completed).toMatchObject({
    ...{ phone: '11933440000', whatsapp: false },
    notes: 'Paga no dia 5\nOutro telefone: (11) 98811-0000',
  });
  // The next device comes to the same.
  expect(takeLaterEdits({ ...completed, fieldHlc: { phone: '4', notes: '4' } }, archived)).toMatchObject({
    notes: completed.notes,
  });
});
