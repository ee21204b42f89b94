/*
 * Runs the upload of encounter files on a simulated device, with its stores, its local files and a
 * server whose answer each test can replace. Most tests save one visit with one attachment, run
 * `uploadAttachments`, and then look at the stored attachment, the requests and the outbox.
 * Several answers change the device while the request is under way, to show what survives such a
 * change. The last group queues a visit and checks which attachments its envelope carries to the
 * server.
 */
import { anEncounter } from '@tests/support/records.ts';
import { openUploadingDevice, SERVER_COPY, type UploadingDevice } from '@tests/support/uploading-device.ts';
import { beforeEach, describe, expect, it } from 'vitest';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { buildSyncEventEnvelope } from '@/sync/model/envelope.ts';
import { buildRecordUpsert } from '@/sync/model/record-upsert.ts';

/**
 * The key that the device derives from the visit `visit` and the attachment `exam`. The ids in
 * `anAttachment` and `aVisit` have to match it, or an entry without `localBlobKey` wouldn't find
 * its file.
 */
const KEY = 'visit:exam';
const SAVED_AT = '2026-03-10T12:00:00.000Z';

let device: UploadingDevice;

beforeEach(async () => {
  // A new device for each test, so that no file, request or replaced answer is carried over.
  device = await openUploadingDevice();
  device.files.set(KEY, new Blob(['result'], { type: 'application/pdf' }));
});

/**
 * Waits to be sent and has its file here; `known` overrides single fields. Its `size` of 6 is the
 * length of `result`.
 */
function anAttachment(known: Partial<EncounterAttachment> = {}): EncounterAttachment {
  return {
    id: 'exam',
    fileName: 'exame.pdf',
    mimeType: 'application/pdf',
    size: 6,
    description: '',
    animalId: null,
    contentHash: 'sha256:1',
    localBlobKey: KEY,
    uploadStatus: 'pending',
    createdAt: SAVED_AT,
    ...known,
  };
}

function aVisit(...attachments: EncounterAttachment[]) {
  return anEncounter({ id: 'visit', updatedAt: SAVED_AT, attachments });
}

const save = (...attachments: EncounterAttachment[]) =>
  device.stores.encounters.upsert(aVisit(...attachments));

async function readAttachment() {
  return (await device.stores.encounters.getById('visit'))?.attachments[0];
}

// The upload changes only what is known of the file. If it moved `updatedAt`, the visit would look
// as if somebody had edited it.
it('stores where the server keeps the file and queues the encounter, whose time stays', async () => {
  await save(anAttachment({ uploadError: 'Falha temporária' }));

  expect(await device.uploadAttachments()).toBe(1);

  expect(device.server.requests[0]?.fields).toEqual({
    file: 'result',
    encounterId: 'visit',
    attachmentId: 'exam',
    fileName: 'exame.pdf',
    mimeType: 'application/pdf',
  });
  expect(await readAttachment()).toMatchObject({
    ...SERVER_COPY,
    uploadStatus: 'uploaded',
    uploadAttempts: 1,
  });
  // The message of the earlier failure has to go, or a file that arrived would still show it.
  expect(await readAttachment()).not.toHaveProperty('uploadError');
  const [item] = await device.stores.outbox.listAll();
  expect(item?.payload.record).toMatchObject({ updatedAt: SAVED_AT, attachments: [SERVER_COPY] });
  // An uploaded file needs nothing more, so a second run queues no encounter.
  expect(await device.uploadAttachments()).toBe(0);
});

describe('what the answer makes of the file', () => {
  // Each answer is a function because the body of a `Response` can be read only once, and a file
  // that failed for now is sent twice. The fourth row is a 200 without `publicUrl`, the last one a
  // request that never got an answer.
  it.each([
    [
      () => new Response('', { status: 415 }),
      'failed_permanent',
      'Tipo de arquivo não permitido para este campo.',
    ],
    [() => Response.json({ error: ' Vírus ' }, { status: 413 }), 'failed_permanent', 'Vírus'],
    [
      () => new Response('<html>', { status: 503 }),
      'failed',
      'Falha temporária ao enviar o anexo. O sistema tentará novamente.',
    ],
    [() => Response.json({ storageKey: 'a' }), 'failed', 'Falha ao enviar anexo do atendimento (200).'],
    [() => Promise.reject(new TypeError('Failed to fetch')), 'failed', 'Failed to fetch'],
  ])('%#: %s, %s', async (answer, uploadStatus, uploadError) => {
    await save(anAttachment());
    device.server.answer = answer;

    // The run counts the encounter although the upload failed: the server is told about the
    // failure as well.
    expect(await device.uploadAttachments()).toBe(1);
    expect(await readAttachment()).toMatchObject({ uploadStatus, uploadError });

    // The same failure once more is no news, and a permanent one is not even tried.
    expect(await device.uploadAttachments()).toBe(0);
    expect(device.server.requests).toHaveLength(uploadStatus === 'failed' ? 2 : 1);
  });
});

// The blob has only 6 bytes. What counts is the recorded `size`, here one byte more than the
// 2,000,000 that the backend takes.
it('gives a file up for its size only when the server has named its limit', async () => {
  await save(anAttachment({ size: 2_000_001 }));
  device.server.answer = () => new Response('', { status: 503 });
  await device.uploadAttachments();
  expect(await readAttachment()).toMatchObject({ uploadStatus: 'failed' });

  // From now on the limit is known, and the next run refuses the file before it asks for its
  // content.
  device.server.health = { status: 'ok', attachmentBackend: 'd1' };
  await device.uploadAttachments();
  expect(await readAttachment()).toMatchObject({
    uploadStatus: 'failed_permanent',
    uploadError: 'Arquivo excede o limite do backend D1 (2000000 bytes).',
  });
});

// The entry has a `localBlobKey`, so the file counts as one of this device and its loss is final.
// Without the key it would be left to another device, as in the next test.
it.each([
  ['missing', undefined, 'Arquivo local não está mais disponível. Reanexe o arquivo para reenviar.'],
  ['empty', new Blob([]), 'Arquivo local vazio. Reanexe o arquivo original para reenviar.'],
])('asks for a file that is %s here', async (_what, content, uploadError) => {
  device.files.clear();
  if (content) device.files.set(KEY, content);
  await save(anAttachment());

  await device.uploadAttachments();

  expect(await readAttachment()).toMatchObject({ uploadStatus: 'failed_permanent', uploadError });
});

// With neither a key nor a file under the derived one, nothing suggests that this device ever had
// the content.
it('leaves a file of another device to that one, and tells the server nothing', async () => {
  device.files.clear();
  const { localBlobKey: _key, ...elsewhere } = anAttachment();
  await save(elsewhere);

  expect(await device.uploadAttachments()).toBe(0);

  expect(device.server.requests).toEqual([]);
  expect(await readAttachment()).toMatchObject({ uploadStatus: 'failed', uploadError: /não está neste/ });
});

// The entry has lost its `localBlobKey`, but the file still lies under the key derived from both
// ids. The upload finds it there and writes the key back into the entry.
it('sends the file of an entry that was removed here and came back from another device', async () => {
  const { localBlobKey: _key, ...returned } = anAttachment({ uploadStatus: 'failed' });
  await save(returned);

  expect(await device.uploadAttachments()).toBe(1);

  expect(await readAttachment()).toMatchObject({ ...SERVER_COPY, localBlobKey: KEY });
});

// The answer belongs to the first content, while the entry has a new `contentHash` by the time it
// arrives. It must not be noted, or the second file would pass for uploaded and never leave the
// device.
it('sends a file that replaced another one on its way', async () => {
  await save(anAttachment());
  device.server.answer = async () => {
    device.files.set(KEY, new Blob(['second result']));
    await save(anAttachment({ contentHash: 'sha256:2' }));
    return Response.json(SERVER_COPY);
  };

  // Nothing is queued, and the new entry is left exactly as it was saved, still pending.
  expect(await device.uploadAttachments()).toBe(0);
  expect(await readAttachment()).toEqual(anAttachment({ contentHash: 'sha256:2' }));

  device.server.answer = () => Response.json(SERVER_COPY);
  expect(await device.uploadAttachments()).toBe(1);
  expect(device.server.requests[1]?.fields['file']).toBe('second result');
});

// The outcome is written into the encounter as it is stored when the answer arrives. Writing back
// the copy read at the start of the run would lose the note.
it('keeps what was written into the encounter while its file was on its way', async () => {
  await save(anAttachment());
  device.server.answer = async () => {
    await device.stores.encounters.upsert({ ...aVisit(anAttachment()), locationNote: 'Baia 4' });
    return Response.json(SERVER_COPY);
  };

  await device.uploadAttachments();

  const visit = await device.stores.encounters.getById('visit');
  expect(visit).toMatchObject({ locationNote: 'Baia 4', attachments: [SERVER_COPY] });
});

// The request fails because the sync ended, which is no failure of the file. The entry therefore
// stays as it was marked before sending, and still counts as unsent.
it('takes up a file again after the sync was told to end', async () => {
  await save(anAttachment());
  device.server.answer = () => {
    device.endSync();
    throw new DOMException('aborted', 'AbortError');
  };

  expect(await device.uploadAttachments()).toBe(0);

  expect(await readAttachment()).toMatchObject({ uploadStatus: 'uploading' });
  expect(await device.missingFiles.countUnsentFiles()).toBe(1);
});

// The server's keys are stored all the same, but the outbox keeps just the item in conflict,
// unchanged, and the run counts no encounter.
it('queues nothing while the user has to choose between two versions', async () => {
  await save(anAttachment());
  const held = await device.queue('encounters', aVisit(anAttachment()), { status: 'conflict' });

  expect(await device.uploadAttachments()).toBe(0);

  expect(await readAttachment()).toMatchObject(SERVER_COPY);
  expect(await device.stores.outbox.listAll()).toEqual([held]);
});

describe('an encounter about to be pushed', () => {
  // Queues a visit with just the given fields, since the payload of `buildRecordUpsert` is
  // replaced as a whole, and gives the attachments that its envelope would carry.
  async function push(record: object) {
    const item = await device.outbox.enqueue({
      ...buildRecordUpsert('encounters', aVisit()),
      payload: { record: { id: 'visit', updatedAt: SAVED_AT, ...record } },
    });
    const { payload } = await device.prepareEnvelopeAttachments(buildSyncEventEnvelope(item, 'device'));
    return payload.record['attachments'];
  }

  // The stored visit already has the server's keys; the queued records below were written without
  // knowing them.
  beforeEach(() => save(anAttachment({ ...SERVER_COPY, uploadStatus: 'uploaded' })));

  // Both sides contribute: the description comes from the queued entry, the keys from the stored
  // one. `localBlobKey` means something on this device only and isn't sent.
  it('names the server keys that its files have gained since it was queued', async () => {
    const queued = { ...anAttachment({ description: 'Hemograma' }), storageKey: undefined };
    const [sent] = (await push({ attachments: [queued] })) as EncounterAttachment[];
    expect(sent).toMatchObject({ ...SERVER_COPY, uploadStatus: 'uploaded', description: 'Hemograma' });
    expect(sent).not.toHaveProperty('localBlobKey');
  });

  // The id is the same but the hash isn't, so the stored keys lead to the earlier content.
  it('does not name them for a file that has another content', async () => {
    const [sent] = (await push({
      attachments: [anAttachment({ contentHash: 'sha256:2' })],
    })) as EncounterAttachment[];
    expect(sent).toMatchObject({ uploadStatus: 'pending' });
    expect(sent).not.toHaveProperty('storageKey');
  });

  // A record without `attachments` is filled up with the stored ones, so that leaving them out
  // doesn't read as having none.
  it('keeps its files when the change does not mention them', async () => {
    expect(await push({ location: 'haras' })).toMatchObject([SERVER_COPY]);
  });

  it('leaves them to the server in a deletion: another device may have added some', async () => {
    expect(await push({ deletedAt: SAVED_AT })).toBeUndefined();
  });
});
