import { firstNonBlankText, isOneOf } from '@/lib/values.ts';
import type { Central } from './central.ts';
import { Refusal, type Routes, readForm } from './http.ts';
import type { Device, Devices } from './identity/devices.ts';
import type { Table } from './journal/table.ts';
import { PREFIX_HEADER } from './node-handler.ts';
import { readUpload, type Upload } from './uploads.ts';

export const FILES_PATH = '/files/';

const PHOTO_OWNERS = ['animals', 'products', 'company'] as const;

/** Whoever uploads names the type: a web page must not run, whatever it calls itself. */
const HARMLESS_AND_PRIVATE = {
  'X-Content-Type-Options': 'nosniff',
  'Content-Security-Policy': "sandbox; default-src 'none'",
  'Cache-Control': 'no-store',
};

type StoredFile = Pick<Upload, 'contentHash' | 'mimeType'>;

export function fileRoutes(central: Central, devices: Devices): Routes {
  function filesOf({ tenantId }: Device): Table<StoredFile> {
    return central.journal.table(`files of ${tenantId}`);
  }

  async function store(request: Request, device: Device, storageKey: string, file: Upload, mimeType: string) {
    await central.folder.saveFile(file.contentHash, file.content);
    filesOf(device).put(storageKey, { contentHash: file.contentHash, mimeType });
    return { storageKey, publicUrl: publicUrlOf(request, storageKey) };
  }

  return {
    'POST /upload/photo': async (request) => {
      const device = devices.identify(request);
      const form = await readForm(request);
      const file = await readUpload(form);
      const entityType = form.get('entityType');
      const entityId = textOf(form, 'entityId');
      if (!isOneOf(PHOTO_OWNERS, entityType) || !entityId) throw new Refusal('Foto sem cadastro.', 400);
      // Caches keep what an address once showed, so a new picture gets a new one.
      const storageKey = `${entityType}/${entityId}/${file.contentHash.slice(0, 16)}/${file.name}`;
      return store(request, device, storageKey, file, file.mimeType);
    },
    'POST /upload/encounter-attachment': async (request) => {
      const device = devices.identify(request);
      const form = await readForm(request);
      const file = await readUpload(form);
      const encounterId = textOf(form, 'encounterId');
      const attachmentId = textOf(form, 'attachmentId');
      if (!encounterId || !attachmentId) throw new Refusal('Anexo sem atendimento.', 400);
      const name = textOf(form, 'fileName') || file.name;
      // Devices read the two identifiers out of the key to find their offline copy.
      const storageKey = `encounters/${encounterId}/attachments/${attachmentId}/${name}`;
      // A blob drops a type that no answer can carry: with it the file could never be opened again.
      const { type } = new Blob([], { type: textOf(form, 'mimeType') });
      return store(request, device, storageKey, file, type || file.mimeType);
    },
    [`GET ${FILES_PATH}`]: async (request) => {
      const device = devices.identify(request);
      if (devices.isOfDismissed(device)) throw new Refusal('Acesso encerrado.', 403);
      const file = filesOf(device).get(storageKeyIn(request));
      const content = file && (await central.folder.readFile(file.contentHash));
      if (!content) throw new Refusal('Arquivo não encontrado.', 404);
      return new Response(new Uint8Array(content), {
        headers: { 'Content-Type': file.mimeType, ...HARMLESS_AND_PRIVATE },
      });
    },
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
