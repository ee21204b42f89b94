/*
 * Turns a profile into the outbox entry for its synchronisation, under one fixed aggregate id and
 * with the base revision that the caller gives.
 */
import { asPlainObject } from '@/lib/values.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import type { OutboxEnqueueInput } from '@/sync/model/outbox.ts';
import { DEFAULT_TENANT_ID } from '@/sync/model/outbox-change.ts';
import { COMPANY_PROFILE_ID } from '../model/company-logos.ts';
import type { CompanyProfile } from '../model/company-profile.ts';
import { buildCompanySyncPayload } from '../model/company-sync.ts';

/** The server takes the whole profile. */
export function buildCompanyChange(profile: CompanyProfile, baseRevision: string): OutboxEnqueueInput {
  // The default tenant stands in for null or undefined; because of `??`, a stored empty string
  // would be sent as it is.
  return {
    type: 'company.updated',
    aggregateType: 'company',
    aggregateId: COMPANY_PROFILE_ID,
    eventType: 'company.updated',
    baseRevision,
    payload: {
      record: asPlainObject(buildCompanySyncPayload(profile)),
      metadata: { tenantId: getStoredTenantId() ?? DEFAULT_TENANT_ID },
    },
  };
}
