import { logger } from '@/platform/log.ts';
import {
  type AttachmentBackendLimits,
  normalizeAttachmentLimits,
  type ServerHealth,
} from '@/sync/model/server.ts';
import { readServerHealth } from '@/sync/model/server-replies.ts';
import { requestSyncApi } from './request.ts';

let lastHealth: ServerHealth | null = null;

export async function fetchServerHealth(): Promise<ServerHealth> {
  lastHealth = readServerHealth(await requestSyncApi('/health'));
  return lastHealth;
}

/** What the server last said of itself. It is asked only as long as it hasn't answered. */
export async function getServerHealth(): Promise<ServerHealth | null> {
  if (lastHealth === null) {
    await fetchServerHealth().catch((error: unknown) =>
      logger.module('server-api').warn('Estado do servidor indisponível: ele não respondeu.', { error }),
    );
  }
  return lastHealth;
}

/**
 * What the server takes, or null as long as it hasn't answered. There is no stand-in: a guessed limit once made
 * good files fail for ever after a single lost health check.
 */
export async function getAttachmentBackendLimits(): Promise<AttachmentBackendLimits | null> {
  const health = await getServerHealth();
  return health && normalizeAttachmentLimits(health);
}
