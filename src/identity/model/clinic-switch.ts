export type TenantSwitchDecision =
  /** The device stays with its clinic. */
  | { action: 'keep' }
  /** It belonged to none yet: what it holds will go to this one. */
  | { action: 'adopt' }
  /** Nothing of the previous clinic would be lost: its data make room. */
  | { action: 'wipe'; previousTenantId: string }
  | { action: 'blocked'; previousTenantId: string; pendingCount: number; message: string };

export interface TenantSwitch {
  storedTenantId: string | null;
  /** Blank when the server named no clinic. */
  incomingTenantId: string;
  /** Changes and files that only this device has. */
  pendingOutboxCount: number;
}

export function decideTenantSwitch(request: TenantSwitch): TenantSwitchDecision {
  const previousTenantId = request.storedTenantId?.trim() ?? '';
  const incomingTenantId = request.incomingTenantId.trim();
  const pendingCount = request.pendingOutboxCount;
  if (!incomingTenantId) return { action: 'keep' };
  if (!previousTenantId) return { action: 'adopt' };
  if (previousTenantId === incomingTenantId) return { action: 'keep' };
  if (pendingCount === 0) return { action: 'wipe', previousTenantId };
  const message = tenantSwitchBlockedMessage(pendingCount);
  return { action: 'blocked', previousTenantId, pendingCount, message };
}

export function tenantSwitchBlockedMessage(count: number): string {
  const changes =
    count === 1 ? '1 alteração ainda não sincronizada' : `${count} alterações ainda não sincronizadas`;
  return `Este aparelho tem ${changes} da clínica anterior. Entrar com outra clínica apagaria esses dados. Entre novamente com a conta anterior, sincronize e só então troque de clínica.`;
}
