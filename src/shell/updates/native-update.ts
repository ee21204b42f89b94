import { failureMessage } from '@/lib/failures.ts';
import { getNativeUpdatePlugin } from '@/platform/native/updates.ts';
import { readPersistentString, writePersistentString } from '@/platform/string-store.ts';
import { fetchUpdateManifest, type UpdateManifest } from './update-manifest.ts';

const DISMISSED_VERSION_KEY = 'erp:update:dismissed-version-code';

export interface AvailableUpdate extends UpdateManifest {
  installedVersionCode: number;
}

/** The newer package that the user hasn't declined yet. In a browser there is none: the page updates itself. */
export async function checkForNativeUpdate(): Promise<AvailableUpdate | null> {
  const installed = await getNativeUpdatePlugin()
    ?.getInstalledVersion()
    .catch(() => null);
  const manifest = installed ? await fetchUpdateManifest() : null;
  if (!installed || !manifest) return null;
  const known = Math.max(installed.versionCode, readDismissedVersionCode());
  return manifest.versionCode > known ? { ...manifest, installedVersionCode: installed.versionCode } : null;
}

/** Only a later version is offered again. */
export function dismissUpdateVersion(versionCode: number): void {
  writePersistentString(DISMISSED_VERSION_KEY, String(versionCode));
}

/** Hands the package to the system's installer; gives what went wrong, or an empty text. */
export async function downloadAndInstallUpdate(url: string): Promise<string> {
  const plugin = getNativeUpdatePlugin();
  if (!plugin) return 'Atualização disponível apenas no aplicativo.';
  try {
    await plugin.downloadAndInstall({ url });
    return '';
  } catch (error) {
    return failureMessage(error) || 'Não foi possível baixar a atualização.';
  }
}

function readDismissedVersionCode(): number {
  return Number.parseInt(readPersistentString(DISMISSED_VERSION_KEY) ?? '', 10) || 0;
}
