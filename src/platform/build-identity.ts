/*
 * Builds the version labels from values in the build's environment, read once as the module loads.
 */
import { formatDateTimeBR, MISSING_VALUE } from '@/lib/formats.ts';

declare global {
  interface ImportMetaEnv {
    readonly VITE_APP_VERSION?: string;
    readonly VITE_BUILD_COMMIT?: string;
    readonly VITE_BUILD_TIME?: string;
  }
}

/**
 * `||` rather than `??`: a blank variable trims to an empty text, which must fall back too.
 */
export const APP_VERSION = import.meta.env?.VITE_APP_VERSION?.trim() || 'dev';
const BUILD_COMMIT = import.meta.env?.VITE_BUILD_COMMIT?.trim() || 'local';
const BUILD_TIME = formatDateTimeBR(import.meta.env?.VITE_BUILD_TIME);

export function formatAppVersion(): string {
  return `${APP_VERSION} · ${BUILD_COMMIT}`;
}

export function formatBuildLabel(): string {
  // Without a time, the label ends after the commit.
  return BUILD_TIME === MISSING_VALUE ? formatAppVersion() : `${formatAppVersion()} · ${BUILD_TIME}`;
}
