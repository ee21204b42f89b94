/*
 * Runs the legal acceptance use case on a device from `openAdminDevice`, where `pull` stands for
 * records arriving from other devices. The tests check which acceptances count towards the
 * required documents, that local and pulled ones end up in one list, and that the list and the
 * outbox change together or not at all.
 */
import { openAdminDevice } from '@tests/support/admin-device.ts';
import { expect, it, vi } from 'vitest';
import { LEGAL_DOCUMENT_VERSIONS } from '../model/legal-acceptance.ts';

const ANA = { acceptedByEmail: 'ana@clinica.example', userAgent: 'Firefox' };
const PULLED = { id: 'legal_2', acceptedAt: '2026-03-01T12:00:00.000Z', acceptedByEmail: 'rui' };
const terms = { documentType: 'terms_of_use', documentVersion: LEGAL_DOCUMENT_VERSIONS.terms_of_use };
const privacy = { documentType: 'privacy_policy', documentVersion: LEGAL_DOCUMENT_VERSIONS.privacy_policy };

it('asks until somebody of the clinic has accepted the current version of every document', async () => {
  const { legalAcceptances, pull } = await openAdminDevice();
  const isCovered = () => legalAcceptances.hasAcceptedRequiredLegalDocuments();
  // None of these three may settle the terms: `legal_2` names an old version, `legal_3` is for the
  // privacy policy, and `legal_4` lacks `acceptedAt` and `acceptedByEmail`.
  await pull('legalAcceptances', { ...PULLED, ...terms, documentVersion: '2020-01-01' });
  await pull('legalAcceptances', { ...PULLED, ...privacy, id: 'legal_3' });
  await pull('legalAcceptances', { ...terms, id: 'legal_4' });
  expect(await isCovered()).toBe(false);

  await pull('legalAcceptances', { ...PULLED, ...terms, id: 'legal_5' });
  expect(await isCovered()).toBe(true);
});

it('keeps and sends what was accepted, also while a pull brings acceptances of other devices', async () => {
  const { legalAcceptances, stores, pull } = await openAdminDevice();
  await Promise.all([
    legalAcceptances.recordLegalAcceptance(ANA),
    pull('legalAcceptances', { ...PULLED, ...terms }),
    pull('legalAcceptances', { ...PULLED, ...terms }),
  ]);

  const acceptances = await legalAcceptances.loadLegalAcceptances();
  // Two recorded here plus one pulled: the second pull repeats the id `legal_2` and adds nothing.
  expect(acceptances).toHaveLength(3);
  expect(acceptances).toMatchObject([{ ...ANA, ...terms }, { ...ANA, ...privacy }, PULLED]);
  const queued = await stores.outbox.listAll();
  expect(queued.map(({ payload }) => payload.record)).toMatchObject(acceptances.slice(0, 2));
});

it('records nothing that it can not send, so that a second attempt is the only one', async () => {
  const { legalAcceptances, stores } = await openAdminDevice();
  // The list is written before the outbox, so finding it empty afterwards proves that the
  // transaction took it back.
  vi.spyOn(stores.outbox, 'put').mockRejectedValueOnce(new Error('Disco cheio'));
  await expect(legalAcceptances.recordLegalAcceptance(ANA)).rejects.toThrow('Disco cheio');
  expect(await legalAcceptances.loadLegalAcceptances()).toEqual([]);
});
