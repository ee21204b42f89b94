import { presentFields } from '@/lib/stored-values.ts';
import type { EncounterAttachment } from './attachment.ts';
import { attachmentHasNoSource, attachmentNeedsUpload, isOnServer, isSameFile } from './attachment-upload.ts';
import type { Encounter } from './encounter.ts';

/** The files of an encounter that was merged from two versions, with what this device and the server know of each. */
export function joinFiles(
  { attachments }: Encounter,
  { own, servers }: { own: Encounter; servers: Encounter },
): EncounterAttachment[] {
  const others = own.attachments.filter(({ id }) => !attachments.some((file) => file.id === id));
  const isLeftOut = wasLeftOut(servers, own);
  const staying = others.filter(
    (file) => (isLeftOut && !wasTakenOut(file, servers, own)) || existsOnlyHere(file),
  );
  return [...attachments, ...staying].map((file) => joinFileStates(file, own, servers));
}

/** Some writers send a visit without its list, which the server then holds as empty. Whoever empties it leaves a stamp. */
function wasLeftOut(servers: Encounter, own: Encounter): boolean {
  const [stamp = '', ownStamp = ''] = [servers, own].map(({ fieldHlc }) => fieldHlc?.['attachments']);
  return servers.attachments.length === 0 && stamp <= ownStamp;
}

/** The last file may have been removed before somebody who didn't know added one: the whole list then bears a later stamp. */
function wasTakenOut({ id }: EncounterAttachment, servers: Encounter, own: Encounter): boolean {
  const [stamp = '', ownStamp = ''] = [servers, own].map(({ fieldHlc }) => fieldHlc?.[`attachments.${id}`]);
  return stamp > ownStamp;
}

function existsOnlyHere(file: EncounterAttachment): boolean {
  return attachmentNeedsUpload(file) && !attachmentHasNoSource(file);
}

/** Who knows where the server keeps the file says so; where it lies on this device, only this device knows. */
function joinFileStates(file: EncounterAttachment, own: Encounter, servers: Encounter): EncounterAttachment {
  const [here, there] = [own, servers].map(({ attachments }) =>
    attachments.find((other) => isSameFile(other, file)),
  );
  const known = [there, here].find((state) => state && isOnServer(state)) ?? here ?? there ?? file;
  const { content: _content, localBlobKey: _key, ...state } = known;
  const local = here && presentFields({ localBlobKey: here.localBlobKey, content: here.content });
  return { ...file, ...state, description: file.description, ...local };
}
