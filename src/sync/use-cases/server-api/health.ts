import { logger } from '@/platform/log.ts';
import type { AttachmentBackendLimits, ServerHealth } from '@/sync/model/server.ts';
import { readServerHealth } from '@/sync/model/server-replies.ts';
import { requestSyncApi } from './request.ts';

export const D1_MAX_ATTACHMENT_BYTES = 2_000_000;
export const R2_MAX_ATTACHMENT_BYTES = 10_485_760;

let attachmentLimitsCache: AttachmentBackendLimits | null = null;

export async function fetchServerHealth(): Promise<ServerHealth> {
  const health = readServerHealth(await requestSyncApi('/health'));
  attachmentLimitsCache = normalizeAttachmentLimits(health);
  return health;
}

/**
 * What the server takes, or null as long as it hasn't answered. There is no stand-in: a guessed limit once made
 * good files fail for ever after a single lost health check.
 */
export async function getAttachmentBackendLimits(): Promise<AttachmentBackendLimits | null> {
  if (attachmentLimitsCache === null) {
    await fetchServerHealth().catch((error: unknown) =>
      logger
        .module('server-api')
        .warn('Limites de anexos indisponíveis: o servidor não respondeu.', { error }),
    );
  }
  return attachmentLimitsCache;
}

export function normalizeAttachmentLimits(health: ServerHealth): AttachmentBackendLimits {
  const attachmentBackend = health.attachmentBackend === 'r2' ? 'r2' : 'd1';
  const backendDefault = attachmentBackend === 'r2' ? R2_MAX_ATTACHMENT_BYTES : D1_MAX_ATTACHMENT_BYTES;
  const { maxAttachmentBytes = 0 } = health;
  const isStated = Number.isFinite(maxAttachmentBytes) && maxAttachmentBytes > 0;
  return { attachmentBackend, maxAttachmentBytes: isStated ? maxAttachmentBytes : backendDefault };
}
