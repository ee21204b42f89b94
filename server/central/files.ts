import { createHash } from 'node:crypto';
import { firstNonBlankText, isOneOf } from '@/lib/values.ts';
import type { Central } from './central.ts';
import type { Device, Devices } from './identity/devices.ts';
import type { Table } from './journal/table.ts';
import { PREFIX_HEADER } from './node-handler.ts';
import { Refusal, type Routes, readForm } from './replies.ts';

export const MAX_FILE_BYTES = 10_485_760;
export const FILES_PATH = '/files/';

const PHOTO_OWNERS = ['animals', 'products', 'company'] as const;

interface StoredFile {
  contentHash: string;
  mimeType: string;
}

export function fileRoutes(central: Central, devices: Devices): Routes {
  const filesOf = ({ tenantId }: Device): Table<StoredFile> =>
    central.journal.table(`files of ${tenantId}`);

  async function store(request: Request, device: Device, file: UploadedFile, storageKey: string) {
    await central.folder.saveFile(file.contentHash, file.content);
    filesOf(device).put(storageKey, { contentHash: file.contentHash, mimeType: file.mimeType });
    return { storageKey, publicUrl: publicUrlOf(request, storageKey) };
  }

  return {
    'POST /upload/photo': async (request) => {
      const device = devices.identify(request);
      const form = await readForm(request);
      const file = await readFile(form);
      const entityType = form.get('entityType');
      const entityId = textOf(form, 'entityId');
      if (!isOneOf(PHOTO_OWNERS, entityType) || !entityId) throw new Refusal('Foto sem dono.', 400);
      // A new picture has a new address: caches keep what an address once showed.
      const version = file.contentHash.slice(0, 16);
      return store(request, device, file, `${entityType}/${entityId}/${version}/${file.name}`);
    },
    'POST /upload/encounter-attachment': async (request) => {
      const device = devices.identify(request);
      const form = await readForm(request);
      const file = await readFile(form);
      const encounterId = textOf(form, 'encounterId');
      const attachmentId = textOf(form, 'attachmentId');
      if (!encounterId || !attachmentId) throw new Refusal('Anexo sem atendimento.', 400);
      const name = firstNonBlankText(textOf(form, 'fileName'), file.name);
      const mimeType = firstNonBlankText(textOf(form, 'mimeType'), file.mimeType);
      const storageKey = `encounters/${encounterId}/attachments/${attachmentId}/${name}`;
      return store(request, device, { ...file, mimeType }, storageKey);
    },
    [`GET ${FILES_PATH}`]: async (request) => {
      const file = filesOf(devices.identify(request)).get(storageKeyIn(request));
      const content = file && (await central.folder.readFile(file.contentHash));
      if (!content) throw new Refusal('Arquivo não encontrado.', 404);
      return new Response(new Blob([content]), { headers: { 'Content-Type': file.mimeType } });
    },
  };
}

interface UploadedFile {
  name: string;
  mimeType: string;
  content: Uint8Array;
  contentHash: string;
}

async function readFile(form: FormData): Promise<UploadedFile> {
  const file = form.get('file');
  if (!(file instanceof File) || file.size === 0) throw new Refusal('Arquivo vazio.', 400);
  if (file.size > MAX_FILE_BYTES) throw new Refusal('Arquivo maior que 10 MB.', 413);
  const content = new Uint8Array(await file.arrayBuffer());
  return {
    name: file.name,
    mimeType: file.type || 'application/octet-stream',
    content,
    contentHash: createHash('sha256').update(content).digest('hex'),
  };
}

function textOf(form: FormData, field: string): string {
  return firstNonBlankText(form.get(field));
}

/** Relative behind the proxy, whose port changes from one start to the next. */
function publicUrlOf(request: Request, storageKey: string): string {
  const server = request.headers.get(PREFIX_HEADER) ?? new URL(request.url).origin;
  return server + FILES_PATH + encodeURIComponent(storageKey);
}

function storageKeyIn(request: Request): string {
  const encoded = new URL(request.url).pathname.slice(FILES_PATH.length);
  try {
    return decodeURIComponent(encoded);
  } catch {
    return '';
  }
}
