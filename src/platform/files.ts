import { isNativePlatform } from './native/bridge.ts';

const DOWNLOAD_ADDRESS_LIFETIME_MS = 5000;

export interface FileToShare {
  content: BlobPart;
  /** With its extension. */
  fileName: string;
  mimeType: string;
  /** Shown by the share sheet, like `text`. */
  title: string;
  text?: string;
}

/**
 * In the native shell the system's share sheet offers the file; a browser downloads it. False when the user closed the
 * share sheet: the file then went nowhere.
 */
export async function shareOrDownloadFile(request: FileToShare): Promise<boolean> {
  const outcome = isNativePlatform() ? await shareFile(request) : 'impossible';
  if (outcome === 'impossible') downloadBlob(request.content, request.fileName, request.mimeType);
  return outcome !== 'closed';
}

async function shareFile({ content, fileName, mimeType, title, text = '' }: FileToShare) {
  const files = [new File([content], fileName, { type: mimeType })];
  try {
    if (navigator.canShare?.({ files }) === false) return 'impossible';
    await navigator.share({ files, title, text });
    return 'shared';
  } catch (error) {
    return error instanceof Error && error.name === 'AbortError' ? 'closed' : 'impossible';
  }
}

export function downloadBlob(content: BlobPart, fileName: string, mimeType: string): void {
  if (typeof document === 'undefined') return;
  const address = URL.createObjectURL(new Blob([content], { type: mimeType }));
  const link = document.createElement('a');
  link.href = address;
  link.download = fileName;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  // Released at once, the address is gone before some browsers have read it.
  setTimeout(() => URL.revokeObjectURL(address), DOWNLOAD_ADDRESS_LIFETIME_MS);
}

/** False when nothing was copied; fails when the browser refuses. */
export async function copyTextToClipboard(text: string): Promise<boolean> {
  if (globalThis.navigator?.clipboard) {
    await navigator.clipboard.writeText(text);
    return true;
  }
  return typeof document !== 'undefined' && copyThroughTextArea(text);
}

/** Pages served over plain HTTP have no clipboard of their own. */
function copyThroughTextArea(text: string): boolean {
  const area = document.createElement('textarea');
  area.value = text;
  area.readOnly = true;
  area.style.position = 'fixed';
  area.style.left = '-9999px';
  document.body.append(area);
  area.select();
  const copied = document.execCommand('copy');
  area.remove();
  return copied;
}
