import {
  clearDeviceKey,
  getStoredTenantId,
  setDeviceKey,
  setStoredTenantId,
} from '@/platform/device-values.ts';
import { clearCriticalRestoreMarker, setCriticalRestoreMarker } from '@/platform/restore-marker.ts';
import type { RemoteSignIn } from '@/sync/model/identity-api.ts';
import { readDeviceCredential } from '@/sync/model/identity-replies.ts';
import {
  decideTenantSwitch,
  type TenantSwitchDecision,
  tenantSwitchBlockedMessage,
} from '../model/clinic-switch.ts';

export interface ClinicBindingDependencies {
  /** Changes and files that only this device has. */
  countPendingChanges: () => Promise<number>;
  /** Ends the exchange with the server that is under way. */
  stopRunningCycles: () => Promise<void>;
  wipeLocalTenantData: () => Promise<void>;
  ensureAuthorizationSeed: () => Promise<void>;
}

/** What became of the device's clinic, and whether the device can sync now. */
export type Binding = TenantSwitchDecision & { deviceAuthProvisioned: boolean };

/**
 * Ties the installation to a clinic: its tenant id and the device's key. Nothing else writes the two. A new
 * key beside the old clinic's records would send these to the new clinic.
 */
export class ClinicBinding {
  private readonly deps: ClinicBindingDependencies;

  constructor(deps: ClinicBindingDependencies) {
    this.deps = deps;
  }

  /** Why no other clinic may be created from here now; asked before the server creates one. */
  async refusalOfNewClinic(): Promise<string | null> {
    if (getStoredTenantId() === null) return null;
    const pendingCount = await this.deps.countPendingChanges();
    return pendingCount > 0 ? tenantSwitchBlockedMessage(pendingCount) : null;
  }

  /** Follows the account to its clinic, unless data that only this device has would be lost. */
  async bind(reply: RemoteSignIn): Promise<Binding> {
    const decision = await this.decide(reply.session.tenantId);
    if (decision.action !== 'wipe') return this.carryOut(decision, reply);
    // No tab may sync before the new clinic's key is stored: the old one would fill the empty database again.
    setCriticalRestoreMarker();
    try {
      await this.deps.stopRunningCycles();
      return await this.carryOut(await this.decide(reply.session.tenantId), reply);
    } finally {
      clearCriticalRestoreMarker();
    }
  }

  /** Stores the reply's key only where no other clinic's data stand in the way. */
  async bindWithoutSwitch(reply: RemoteSignIn): Promise<boolean> {
    const decision = await this.decide(reply.session.tenantId);
    const isSwitch = decision.action === 'wipe' || decision.action === 'blocked';
    return !isSwitch && storeDeviceAuth(reply, decision);
  }

  private async decide(incomingTenantId: string): Promise<TenantSwitchDecision> {
    return decideTenantSwitch({
      storedTenantId: getStoredTenantId(),
      incomingTenantId,
      pendingOutboxCount: await this.deps.countPendingChanges(),
    });
  }

  private async carryOut(decision: TenantSwitchDecision, reply: RemoteSignIn): Promise<Binding> {
    if (decision.action === 'blocked') return { ...decision, deviceAuthProvisioned: false };
    if (decision.action === 'wipe') {
      await this.deps.wipeLocalTenantData();
      await this.deps.ensureAuthorizationSeed();
    }
    return { ...decision, deviceAuthProvisioned: storeDeviceAuth(reply, decision) };
  }
}

function storeDeviceAuth(reply: RemoteSignIn, { action }: TenantSwitchDecision): boolean {
  // Should the new key be missing, the old one must not go on for the new clinic.
  if (action !== 'keep') clearDeviceKey();
  setStoredTenantId(reply.session.tenantId);
  return setDeviceKey(readDeviceCredential(reply));
}
