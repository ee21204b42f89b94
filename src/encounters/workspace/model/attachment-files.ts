/*
 * Judges a file before it is attached, and words for the screen what became of it afterwards. A
 * refusal is looked for by type and name, then size, then first bytes, and the first one found is
 * returned. For an existing attachment the upload status picks label, tone and message, after a
 * check that its content can still be had somewhere. The functions keep no state and read no file
 * themselves: the caller hands over the first bytes and the limit.
 */
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { joinPresent } from '@/lib/formats.ts';
import { firstNonBlankText, isNonBlankText } from '@/lib/values.ts';

/** What the file pickers offer. */
export const ATTACHMENT_PICKER_TYPES =
  'image/png,image/jpeg,image/webp,application/pdf,.png,.jpg,.jpeg,.webp,.pdf';

const ACCEPTED_NAME = /\.(pdf|png|jpe?g|webp)$/i;

/** With what a file of the type begins; "?" stands for any byte. */
const SIGNATURES: Readonly<Partial<Record<string, string>>> = {
  'application/pdf': '%PDF-',
  'image/png': '\x89PNG\r\n\x1a\n',
  'image/jpeg': '\xff\xd8\xff',
  'image/webp': 'RIFF????WEBP',
};

/** Why a file can't be attached. */
export function findAttachmentRefusal(
  { name, type, size }: Pick<File, 'name' | 'type' | 'size'>,
  firstBytes: Uint8Array,
  maxBytes: number,
): string | undefined {
  // An empty type isn't in the table, so such a file is refused whatever its name ends in.
  const signature = SIGNATURES[type];
  if (!signature || !ACCEPTED_NAME.test(name.trim())) {
    return 'Tipo de arquivo não permitido. Use PDF, PNG, JPG ou WebP.';
  }
  if (size <= 0) return 'Arquivo vazio. Reanexe o arquivo original.';
  if (size > maxBytes) return `Arquivo excede o limite de ${formatAttachmentLimit(maxBytes)} por anexo.`;
  // Each sign stands for one byte; the four "?" skip the length that a WebP file holds there.
  // Where fewer bytes are given than the signature has, the rest compare with undefined and the
  // file is refused, so the caller has to read at least 12 for WebP.
  const isOfType = [...signature].every((sign, at) => sign === '?' || sign.charCodeAt(0) === firstBytes[at]);
  return isOfType ? undefined : 'Assinatura do arquivo não confere com o tipo permitido.';
}

/** "1.9 MB", "10 MB" */
export function formatAttachmentLimit(bytes: number): string {
  const megabytes = Number.isFinite(bytes) ? Math.max(0, bytes) / (1024 * 1024) : 0;
  // 2,000,000 bytes are 1.907 MB and give "1.9"; 5,242,880 give "5.0", cut to "5". From 10 MB on
  // there are no decimals.
  return `${megabytes.toFixed(megabytes < 10 ? 1 : 0).replace(/\.0$/, '')} MB`;
}

/** Neither this device nor the server has its content. */
export function needsReattach(attachment: EncounterAttachment): boolean {
  const { uploadStatus, localBlobKey, content, storageKey, publicUrl } = attachment;
  return uploadStatus === 'failed_permanent' && !localBlobKey && !content && !storageKey && !publicUrl;
}

export interface UploadState {
  label: string;
  tone: 'neutral' | 'success' | 'warning' | 'danger';
  message: string;
}

/** What has become of the file's way to the server. */
export function describeUpload(attachment: EncounterAttachment): UploadState {
  const { uploadStatus, uploadError } = attachment;
  // Has to come before the switch: the status is 'failed_permanent' there too, and that case would
  // show the upload error instead of saying that the file is gone.
  if (needsReattach(attachment)) {
    const message = 'Arquivo local não disponível. Reanexe um novo arquivo para reenviar.';
    return { label: 'Precisa ser reenviado', tone: 'danger', message };
  }
  switch (uploadStatus) {
    case 'uploaded':
      return {
        label: 'Sincronizado',
        tone: 'success',
        message: 'Arquivo disponível no armazenamento remoto.',
      };
    case 'uploading':
      return { label: 'Enviando', tone: 'warning', message: 'Upload em andamento.' };
    case 'failed':
      return {
        label: 'Falha de envio',
        tone: 'warning',
        message: firstNonBlankText(uploadError, 'Falha transitória. O pipeline tentará reenviar novamente.'),
      };
    case 'failed_permanent':
      return {
        label: 'Falha permanente',
        tone: 'danger',
        message: firstNonBlankText(uploadError, 'Falha permanente do anexo. Reanexe um novo arquivo.'),
      };
    default:
      return {
        label: 'Pendente',
        tone: 'neutral',
        message: 'Arquivo aguardando o próximo ciclo de sincronização.',
      };
  }
}

/**
 * The order counts, for the first entry with a matching code wins. "pdf" and "render" are short
 * enough to turn up inside other codes, so they come last.
 */
const VIEWER_MESSAGES: readonly (readonly [parts: readonly string[], message: string])[] = [
  [['remote_no_source', 'attachment_content_missing'], 'Anexo sem arquivo local ou remoto disponível.'],
  [
    ['local_blob_missing', 'local_blob_empty', 'offline_unavailable'],
    'Arquivo não disponível neste dispositivo. Sincronize novamente ou reanexe o arquivo.',
  ],
  [
    ['remote_authorization_failed', 'remote_permission_failed'],
    'O armazenamento remoto recusou o acesso ao arquivo neste dispositivo.',
  ],
  [['remote_not_found'], 'Arquivo remoto não encontrado.'],
  [['pdf', 'render'], 'Não foi possível renderizar este anexo para visualização.'],
];

/** Why a file can't be shown; the detail joins the codes of all that was tried. */
export function describeViewerFailure(detail: string): string {
  // A detail with both 'local_blob_missing' and 'remote_not_found' gets the message about this
  // device, which stands earlier in the list.
  const known = VIEWER_MESSAGES.find(([parts]) => parts.some((part) => detail.includes(part)));
  return known?.[1] ?? 'Não foi possível abrir este anexo.';
}

export function attachmentName({ fileName }: EncounterAttachment): string {
  return firstNonBlankText(fileName, 'Anexo do atendimento');
}

/** For the buttons that show the file. */
export function attachmentOpenLabel({ fileName }: EncounterAttachment): string {
  return joinPresent(['Abrir anexo', fileName], ' ');
}

export function attachmentImageAlt({ description, fileName }: EncounterAttachment): string {
  if (isNonBlankText(description)) return description.trim();
  return isNonBlankText(fileName) ? `Imagem anexada: ${fileName.trim()}` : 'Imagem anexada ao atendimento';
}
