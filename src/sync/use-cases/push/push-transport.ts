import { nonBlankOrAbsent, presentFields } from '@/lib/stored-values.ts';
import { isPlainObject, type PlainObject } from '@/lib/values.ts';
import type { SyncDispatchOutcome, SyncTransport } from '@/sync/model/dispatch.ts';
import { buildSyncEventEnvelope, type SyncEventEnvelope } from '@/sync/model/envelope.ts';
import type { KindNames } from '@/sync/model/kind-names.ts';
import type { OutboxItem } from '@/sync/model/outbox.ts';
import { classifySendError, mapPushResultForItem } from '@/sync/model/push-reply.ts';
import { getDeviceId } from '../server-api/device-headers.ts';

interface RemoteSyncTransportDeps {
  /** Checks the events, posts them and gives the server's reply. */
  pushSyncEvents(request: { events: readonly SyncEventEnvelope[] }): Promise<PlainObject>;
  /** Keeps the server's word that this version of the application is too old; null when it no longer is. */
  setRequiredClientUpdate(notice: PlainObject | null): void;
  kindNames: KindNames;
}

/** Carries changes to the clinic's server. Every failure becomes an outcome; nothing is thrown. */
export class RemoteSyncTransport implements SyncTransport {
  private readonly deps: RemoteSyncTransportDeps;

  constructor(deps: RemoteSyncTransportDeps) {
    this.deps = deps;
  }

  isConfigured(): boolean {
    return true;
  }

  async send(item: OutboxItem): Promise<SyncDispatchOutcome> {
    const [outcome] = await this.sendBatch([item]);
    return outcome ?? { kind: 'retry', error: 'Resposta ausente do transporte remoto.' };
  }

  async sendBatch(items: readonly OutboxItem[]): Promise<SyncDispatchOutcome[]> {
    if (items.length === 0) return [];
    try {
      const reply = await this.post(items);
      const { clientUpdate } = reply;
      this.deps.setRequiredClientUpdate(
        isPlainObject(clientUpdate) && clientUpdate['required'] ? clientUpdate : null,
      );
      return items.map((item) => mapPushResultForItem(item, reply));
    } catch (failure) {
      if (items.length === 1) return [classifySendError(failure, 'Falha de rede ao enviar lote.')];
      return this.sendSingly(items);
    }
  }

  /** So that one faulty event can't hold back the others. One after another: they may concern one record. */
  private async sendSingly(items: readonly OutboxItem[]): Promise<SyncDispatchOutcome[]> {
    const outcomes: SyncDispatchOutcome[] = [];
    for (const item of items) {
      outcomes.push(
        await this.post([item]).then(
          (reply) => mapPushResultForItem(item, reply),
          (failure) => classifySendError(failure, 'Falha de rede ao enviar evento isolado.'),
        ),
      );
    }
    return outcomes;
  }

  private post(items: readonly OutboxItem[]): Promise<PlainObject> {
    const deviceId = getDeviceId() ?? '';
    const events = items.map((item) => {
      return buildSyncEventEnvelope(this.withRevision(item), deviceId, item.retryCount + 1);
    });
    return this.deps.pushSyncEvents({ events });
  }

  /** Changes that an earlier program left unsent name none. */
  private withRevision(item: OutboxItem): OutboxItem {
    const baseRevision =
      nonBlankOrAbsent(item.baseRevision) ?? this.deps.kindNames.findUnseenRevision(item.aggregateType);
    return { ...item, ...presentFields({ baseRevision }) };
  }
}

export class UnconfiguredSyncTransport implements SyncTransport {
  isConfigured(): boolean {
    return false;
  }

  async send(): Promise<SyncDispatchOutcome> {
    return {
      kind: 'unavailable',
      reason:
        'Sincronização remota não configurada. Alterações permanecem preservadas localmente e pendentes para reconciliação futura.',
    };
  }
}
