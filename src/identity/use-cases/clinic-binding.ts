import {
  clearDeviceKey,
  getStoredTenantId,
  setDeviceKey,
  setStoredTenantId,
} from '@/platform/device-values.ts';
import { clearCriticalRestoreMarker, setCriticalRestoreMarker } from '@/platform/restore-marker.ts';
import {
  decideTenantSwitch,
  type TenantSwitchDecision,
  tenantSwitchBlockedMessage,
} from '../model/clinic-switch.ts';
import type { RemoteSignIn } from '../model/identity-api.ts';
import { readDeviceCredential } from '../model/identity-replies.ts';
import { type Refusal, refused } from '../model/outcome.ts';
import type { User } from '../model/user.ts';
import type { Claim, UnclaimedRecords } from './unclaimed-records.ts';

export interface ClinicBindingDependencies {
  /** Changes and files that only this device has. */
  countPendingChanges: () => Promise<number>;
  /** Ends the exchange with the server that is under way. */
  stopRunningCycles: () => Promise<void>;
  wipeLocalTenantData: () => Promise<void>;
  ensureAuthorizationSeed: () => Promise<void>;
  unclaimedRecords: UnclaimedRecords;
}

/** Somebody whom the server has let in. */
export interface Admission {
  reply: RemoteSignIn;
  password: string;
  /** Stores the account on this device. */
  keepAccount: (isFirstClinic: boolean) => Promise<User>;
}

export type BlockedSwitch = Extract<TenantSwitchDecision, { action: 'blocked' }>;

export interface BindingRefusal extends Refusal {
  /** There are changes that would be lost. */
  readonly blocked?: BlockedSwitch;
}

export interface Binding {
  readonly ok: true;
  readonly user: User;
  /** Whether the device can sync now. */
  readonly deviceAuthProvisioned: boolean;
  /** The clinic that had to make room. */
  readonly wipedTenantId: string | null;
}

/**
 * Ties the installation to a clinic: its tenant id and the device's key. A new key beside the old clinic's
 * records would send these to the new clinic, so nothing else writes the two; only `OwnDeviceKey` changes the
 * key for another of the same clinic.
 */
export class ClinicBinding {
  private readonly deps: ClinicBindingDependencies;

  constructor(deps: ClinicBindingDependencies) {
    this.deps = deps;
  }

  /** Why no new clinic may be created from here now; asked before the server creates one. */
  async refusalOfNewClinic(master: Claim): Promise<string | null> {
    if (getStoredTenantId() === null) return this.deps.unclaimedRecords.refusalOf(master);
    const pendingCount = await this.deps.countPendingChanges();
    return pendingCount > 0 ? tenantSwitchBlockedMessage(pendingCount) : null;
  }

  /** Follows the account to its clinic, unless data that only this device has would be lost. */
  async bind(admission: Admission): Promise<Binding | BindingRefusal> {
    const decision = await this.decide(admission);
    if (decision.action !== 'wipe') return this.carryOut(decision, admission);
    // No tab may sync before the new clinic's key is stored: the old one would fill the empty database again.
    setCriticalRestoreMarker();
    try {
      await this.deps.stopRunningCycles();
      return await this.carryOut(await this.decide(admission), admission);
    } finally {
      clearCriticalRestoreMarker();
    }
  }

  /** Binds only where no other clinic's data stand in the way. */
  async bindWithoutSwitch(admission: Admission): Promise<Binding | null> {
    const decision = await this.decide(admission);
    if (decision.action === 'wipe') return null;
    const bound = await this.carryOut(decision, admission);
    return bound.ok ? bound : null;
  }

  private async decide({ reply }: Admission): Promise<TenantSwitchDecision> {
    return decideTenantSwitch({
      storedTenantId: getStoredTenantId(),
      incomingTenantId: reply.session.tenantId,
      pendingOutboxCount: await this.deps.countPendingChanges(),
    });
  }

  private async carryOut(
    decision: TenantSwitchDecision,
    { reply, password, keepAccount }: Admission,
  ): Promise<Binding | BindingRefusal> {
    if (decision.action === 'blocked') return { ...refused(decision.message), blocked: decision };
    const { id, login } = reply.session.user;
    const refusal = await this.deps.unclaimedRecords.refusalOf({ id, login, password });
    if (refusal) return refused(refusal);
    if (decision.action === 'wipe') await this.makeRoom();
    // The key comes last. On a page closed before that, the next start would find a clinic's key and no users,
    // and let anybody become the master of that clinic's records.
    const user = await keepAccount(getStoredTenantId() === null);
    const deviceAuthProvisioned = storeDeviceAuth(reply, decision);
    const wipedTenantId = decision.action === 'wipe' ? decision.previousTenantId : null;
    return { ok: true, user, deviceAuthProvisioned, wipedTenantId };
  }

  private async makeRoom(): Promise<void> {
    clearDeviceKey();
    await this.deps.wipeLocalTenantData();
    await this.deps.ensureAuthorizationSeed();
  }
}

function storeDeviceAuth(reply: RemoteSignIn, { action }: TenantSwitchDecision): boolean {
  // Should the new key be missing, the old one must not go on for the new clinic.
  if (action !== 'keep') clearDeviceKey();
  setStoredTenantId(reply.session.tenantId);
  return setDeviceKey(readDeviceCredential(reply), reply.session.user.id);
}
