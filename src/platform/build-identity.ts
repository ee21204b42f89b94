declare global {
  interface ImportMetaEnv {
    readonly VITE_APP_VERSION?: string;
    readonly VITE_BUILD_COMMIT?: string;
    readonly VITE_BUILD_TIME?: string;
  }
}

export const APP_VERSION = import.meta.env?.VITE_APP_VERSION?.trim() || 'dev';
export const BUILD_COMMIT = import.meta.env?.VITE_BUILD_COMMIT?.trim() || 'local';
export const BUILD_TIME = import.meta.env?.VITE_BUILD_TIME?.trim() || '';

const buildTimeFormat = new Intl.DateTimeFormat('pt-BR', {
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

export function formatAppVersion(): string {
  return `${APP_VERSION} · ${BUILD_COMMIT}`;
}

export function formatBuildLabel(): string {
  const builtAt = new Date(BUILD_TIME);
  if (Number.isNaN(builtAt.getTime())) return formatAppVersion();
  return `${formatAppVersion()} · ${buildTimeFormat.format(builtAt)}`;
}
