/*
 * Drives service invoices from draft through transmission to cancellation in a test clinic whose
 * fetch calls are answered in-process by a central server. Clinic, server, fiscal settings, one
 * client and two charges are set up anew before each test. Tests simulate an outage through a
 * shared flag, and other devices or windows by writing to the stores directly or by nesting calls.
 * Most read the stored note back after transmitting, since the answer to the caller and the note's
 * state can differ.
 */
import { readFileSync } from 'node:fs';
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { aCharge, aClient, anInstallment, aUserWho } from '@tests/support/records.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { anonymizeClientRecord } from '@/patients/model/anonymized-client.ts';
import { getDatabase } from '@/store/database.ts';
import { createCentralServer } from '../../../server/central/server.ts';
import { type BatchClose, createBatchClose } from '../model/batch-close.ts';
import { fiscalConfigToForm } from '../model/fiscal-config-form.ts';

const user = aUserWho('fiscal.nota.emit', 'fiscal.nota.transmit', 'fiscal.nota.cancel');
const certificatePassword = 'segredo';
const pfx = readFileSync(new URL('../../../server/central/fiscal/test-certificate.pfx', import.meta.url));

let clinic: ClinicContainer;
/**
 * Read at each fetch call, so a test can cut and restore the connection midway. It outlives a
 * single test, which is why the set-up puts it back to true.
 */
let isServerReachable = true;

beforeEach(async () => {
  clinic = await openTestClinic();
  const server = createCentralServer();
  isServerReachable = true;
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    // A TypeError is what fetch itself rejects with when the network fails, so the code under test
    // meets an outage and not an HTTP error.
    if (!isServerReachable) throw new TypeError('Failed to fetch');
    // Request needs an absolute URL here, so a dummy host goes before the path. The address must
    // contain /fiscal/: without it indexOf gives -1 and slice would keep only the last character.
    return server.fetch(new Request(`http://server${url.slice(url.indexOf('/fiscal/'))}`, init));
  });
  vi.spyOn(clinic.networkMonitor, 'isOnline').mockReturnValue(true);
  onTestFinished(() => void vi.unstubAllGlobals());
  await clinic.companyProfile.saveCompanyProfile({
    ...clinic.companyProfile.loadCompanyProfile(),
    cnpj: '11.222.333/0001-81',
  });
  await clinic.notaFiscalUseCases.saveFiscalConfig.execute({});
  await clinic.clients.upsert(aClient({ id: 'client_ana' }));
  await clinic.charges.saveMany([aCharge({ id: 'ch1' }), aCharge({ id: 'ch2' })]);
});

async function draft(chargeId: string) {
  const form = {
    chargeId,
    competencia: '2026-03',
    aliquotaIss: '2,00',
    discriminacao: 'Consulta',
    observacoes: '',
  };
  return clinic.notaFiscalUseCases.createDraft.execute({ form, user });
}

/**
 * For steps that must succeed: a refused draft fails the test here with its own message. Tests
 * that expect a refusal call draft instead.
 */
async function draftFor(chargeId: string) {
  const answer = await draft(chargeId);
  if (!answer.success) throw new Error(answer.message);
  return answer.nota;
}

const transmit = (notaId: string) =>
  clinic.notaFiscalUseCases.transmission.transmit({ notaId, certificatePassword, user });

const alreadyInvoiced = {
  success: false,
  message: 'Esta cobrança já possui nota fiscal ativa e não pode ser emitida novamente.',
};

it('gives a charge one invoice and each invoice its own number, beside those of other devices', async () => {
  const first = await draftFor('ch1');
  expect(first).toMatchObject({ number: 1, serie: '001', valorIss: 2, clientName: 'Ana Souza' });
  // Stands for a note from another device. The next draft must get 8, one above the highest known
  // number, although only number 1 was drafted here, and the stored counter then moves on to 9.
  await clinic.notasFiscais.upsert({ ...first, id: 'elsewhere', chargeId: 'ch3', number: 7 });
  expect(await draftFor('ch2')).toMatchObject({ number: 8 });
  expect(await clinic.fiscalConfig.getConfig()).toMatchObject({ nfseNextNumber: 9 });
  expect(await draft('')).toMatchObject({
    errors: { chargeId: 'Selecione a cobrança de origem da nota fiscal.' },
  });
});

it('sends a note again after a failure, and cancels it', async () => {
  const { transmission, certificate } = clinic.notaFiscalUseCases;
  const { id } = await draftFor('ch1');
  // While the server is out of reach, the note stays pending and can be sent again.
  isServerReachable = false;
  expect(await transmit(id)).toMatchObject({ success: false });
  expect(await clinic.notasFiscais.getById(id)).toMatchObject({ status: 'pending_transmission' });

  isServerReachable = true;
  // The server is reached now, but no certificate has been imported yet, so the note ends as
  // rejected and not as pending.
  expect(await transmit(id)).toMatchObject({ success: false });
  expect(await clinic.notasFiscais.getById(id)).toMatchObject({ status: 'rejected' });

  const file = new File([pfx], 'A1.PFX');
  expect(await certificate.importCertificate(file, 'errada')).toMatchObject({
    message: 'Senha do certificado incorreta.',
  });
  expect(await certificate.importCertificate(file, certificatePassword)).toMatchObject({
    certificate: { subjectName: 'CLINICA EXEMPLO LTDA' },
  });
  // A rejected note no longer holds its charge, so a second draft is allowed. From then on the old
  // note is refused, because its replacement is the active one.
  const replacement = await draftFor('ch1');
  expect(await transmit(id)).toMatchObject(alreadyInvoiced);
  expect(await transmit(replacement.id)).toMatchObject({ outcome: 'authorized', nota: { nfseNumero: '1' } });

  const cancelled = await transmission.cancel({
    notaId: replacement.id,
    motivo: ' Valor errado ',
    certificatePassword,
    user,
  });
  expect(cancelled).toMatchObject({ nota: { status: 'cancelled', motivoCancelamento: 'Valor errado' } });
  // Serialising the outbox, the audit trail and the notes whole finds the password at whatever
  // depth it might have been stored.
  const stored = await Promise.all([
    clinic.outbox.listAll(),
    clinic.audit.list(),
    clinic.notasFiscais.list(),
  ]);
  expect(JSON.stringify(stored)).not.toContain(certificatePassword);
});

it('keeps an invoice that was authorised while another window was sending it too', async () => {
  const { id } = await draftFor('ch1');
  await clinic.notaFiscalUseCases.certificate.importCertificate(
    new File([pfx], 'a1.pfx'),
    certificatePassword,
  );
  const reachServer = globalThis.fetch;
  // The outer transmission lands in this stub, which sends the same note completely through the
  // real handler and only then answers the outer one with a refusal. The handler must be put back
  // first, or the inner transmission would enter the stub again without end.
  vi.stubGlobal('fetch', async () => {
    vi.stubGlobal('fetch', reachServer);
    expect(await transmit(id)).toMatchObject({ outcome: 'authorized' });
    return Response.json({ success: false, error: 'RPS já informado.' }, { status: 422 });
  });
  expect(await transmit(id)).toMatchObject({ success: false, message: 'RPS já informado.' });
  // The late refusal reaches its caller but must not overwrite the authorisation stored in
  // between.
  expect(await clinic.notasFiscais.getById(id)).toMatchObject({ status: 'authorized', nfseNumero: '1' });
});

it('leaves a charge with the invoice that another device sent first, and says so', async () => {
  const { certificate } = clinic.notaFiscalUseCases;
  await certificate.importCertificate(new File([pfx], 'a1.pfx'), certificatePassword);
  const elsewhere = await draftFor('ch1');
  await transmit(elsewhere.id);
  const known = await clinic.notasFiscais.getById(elsewhere.id);
  // Makes this device forget the note while the server still has it, so that a second draft for
  // the same charge becomes possible.
  await getDatabase().notasFiscais.clear();

  const { id } = await draftFor('ch1');
  const message = 'Esta cobrança já tem a NFS-e 1, emitida em outro aparelho.';
  expect(await transmit(id)).toMatchObject({ success: false, message });
  expect(await clinic.notasFiscais.getById(id)).toMatchObject({
    status: 'rejected',
    motivoRejeicao: message,
  });
  // Once the authorised note is back in the store, the refusal is the one for a charge that
  // already has an active note, no longer the one about another device.
  if (known) await clinic.notasFiscais.upsert(known);
  expect(await transmit(id)).toMatchObject(alreadyInvoiced);
});

it('keeps the rate that another window saved', async () => {
  const { saveFiscalConfig } = clinic.notaFiscalUseCases;
  await saveFiscalConfig.execute({ aliquotaIss: '3,00' });
  // Only im is passed, so a rate of 3 can only come from the settings stored by the save before.
  expect(await saveFiscalConfig.execute({ im: '123' })).toMatchObject({ aliquotaIss: 3, im: '123' });
});

it('goes on numbering with settings and notes that an earlier version stored', async () => {
  // Written to the raw table to get shapes that today's code need not produce: a counter held as
  // text, no aliquotaInss, and a note whose number isn't numeric. The counter must still be read
  // as 41, and 'S/N' must not disturb the numbering.
  const values = getDatabase().table('fiscalConfigs');
  const value = { nfseEnabled: true, nfseSerie: '9', nfseNextNumber: '41', aliquotaIss: 3 };
  await values.put({ key: 'config', value });
  await getDatabase().table('notasFiscais').put({ id: 'old', type: 'nfse', serie: '9', number: 'S/N' });
  expect(fiscalConfigToForm(await clinic.fiscalConfig.getConfig())).toMatchObject({
    aliquotaIss: '3,00',
    aliquotaInss: '11,00',
  });
  expect(await draftFor('ch1')).toMatchObject({ serie: '9', number: 41 });
});

it('gives visits no second invoice when their batch is closed anew', async () => {
  // Both closes list the same visits, v1 and v2; the fields in known come last and so override
  // what createBatchClose sets.
  const close = (id: string, known: Partial<BatchClose>) =>
    clinic.batchCloses.upsert({
      ...createBatchClose({
        id,
        batchNumber: id,
        idempotencyKey: id,
        encounterIds: ['v1', 'v2'],
        clientId: 'client_ana',
        clientName: 'Ana Souza',
        totalAmount: 100,
        executedByUserId: '',
        now: TEST_NOW,
      }),
      ...known,
    });
  await close('first', { chargeId: 'ch1', supersededAt: TEST_NOW });
  await close('second', { chargeId: 'ch2' });
  await clinic.charges.upsert(
    aCharge({ id: 'ch1', encounterId: null, batchCloseId: 'first', status: 'cancelled' }),
  );
  await clinic.charges.upsert(aCharge({ id: 'ch2', encounterId: null, batchCloseId: 'second' }));
  const waiting = await draftFor('ch2');
  // An authorised note on the cancelled charge of the superseded close. It blocks ch2, which bills
  // the same visits, and the refusal names it by series and number, 001/7.
  const first = { ...waiting, id: 'first', chargeId: 'ch1', number: 7, wasSent: true };
  await clinic.notasFiscais.upsert({ ...first, status: 'authorized' });

  const isNamed = { success: false, message: expect.stringContaining('NFSE 001/7, de outra cobrança') };
  expect(await transmit(waiting.id)).toMatchObject(isNamed);
  // With its own note rejected, ch2 has no active one left, so the refusal of a new draft must
  // come from the first close's invoice. Cancelling that invoice frees the visits.
  await clinic.notasFiscais.upsert({ ...waiting, status: 'rejected' });
  expect(await draft('ch2')).toMatchObject(isNamed);
  await clinic.notasFiscais.upsert({ ...first, status: 'cancelled' });
  expect(await draft('ch2')).toMatchObject({ success: true });
});

it('gives each owner an invoice of their share, and of the one that came with a merged client', async () => {
  // The three charges share a visit and a split group, and two of them bill the same client. None
  // may block another: draftFor throws on a refusal, so the loop already checks this.
  const share = { encounterId: 'visit', ownerSplitGroupId: 'owners' };
  await clinic.clients.upsert(aClient({ id: 'client_bia' }));
  await clinic.charges.upsert(aCharge({ id: 'ch1', ...share }));
  await clinic.charges.upsert(aCharge({ id: 'ch2', ...share, clientId: 'client_bia' }));
  await clinic.charges.upsert(aCharge({ id: 'ch3', ...share, clientId: 'client_bia' }));
  for (const id of ['ch1', 'ch2', 'ch3']) {
    await clinic.notasFiscais.upsert({ ...(await draftFor(id)), status: 'authorized', wasSent: true });
  }
  expect(await clinic.notasFiscais.list()).toHaveLength(3);
});

// Each row gives the changes to the charge, those to its installment and the expected reason,
// where an empty one means that the note is authorised. A discount explains 90 as 100 - 10 and a
// fee explains 110 as 100 + 10, while nothing explains 150.
it.each([
  ['was cancelled', { status: 'cancelled' }, {}, 'cancelada ou substituída'],
  ['bills another amount', { total: 150 }, {}, 'A cobrança foi corrigida'],
  ['got a discount with its payment', { total: 90 }, { totalDue: 90, discountAmount: 10 }, ''],
  ['got interest with its payment', { total: 110 }, { totalDue: 110, feeAmount: 10 }, ''],
] as const)(
  'sends no note that is no longer true: its charge %s',
  async (_case, known, installment, reason) => {
    const { certificate } = clinic.notaFiscalUseCases;
    await certificate.importCertificate(new File([pfx], 'a1.pfx'), certificatePassword);
    const note = await draftFor('ch1');
    await clinic.charges.upsert(aCharge({ id: 'ch1', ...known }));
    await clinic.installments.upsert(anInstallment({ chargeId: 'ch1', ...installment }));
    const answer = await transmit(note.id);
    const stored = await clinic.notasFiscais.getById(note.id);
    // Has to branch off before the matcher below, since stringContaining('') would accept any
    // string.
    if (reason === '') return expect(stored).toMatchObject({ status: 'authorized' });
    const told = expect.stringContaining(reason);
    expect(answer).toMatchObject({ success: false, message: told });
    return expect(stored).toMatchObject({ status: 'rejected', motivoRejeicao: told });
  },
);

it('invoices the CPF that was corrected after the draft, unless the note may be out or its client was forgotten', async () => {
  const { id } = await draftFor('ch1');
  const correct = (documentDigits: string) =>
    clinic.clients.upsert(aClient({ id: 'client_ana', name: 'Ana Lima', documentDigits }));
  await correct('52998224725');
  isServerReachable = false;
  // The attempt fails, yet the note has already taken over the corrected client. As it may have
  // reached the server, the second correction must leave it as it was sent.
  await transmit(id);
  const sent = { clientName: 'Ana Lima', clientDocument: '52998224725' };
  expect(await clinic.notasFiscais.getById(id)).toMatchObject(sent);
  await correct('11144477735');
  await transmit(id);
  expect(await clinic.notasFiscais.getById(id)).toMatchObject(sent);
  const other = await draftFor('ch2');
  // Anonymised after the draft: the note keeps the document that it was drafted with.
  await clinic.clients.upsert(anonymizeClientRecord(aClient({ id: 'client_ana' })));
  await transmit(other.id);
  expect(await clinic.notasFiscais.getById(other.id)).toMatchObject({ clientDocument: '11144477735' });
});

it('invoices whom the charge bills by now: its visit may have been entered for another client', async () => {
  const { id } = await draftFor('ch1');
  const beto = { clientId: 'client_beto', clientName: 'Beto Reis' };
  await clinic.clients.upsert(aClient({ id: 'client_beto', name: 'Beto Reis', document: '11144477735' }));
  await clinic.charges.upsert(aCharge({ id: 'ch1', ...beto }));
  await transmit(id);
  // Name and document both follow the charge's present client. Without an imported certificate,
  // this checks only who is billed and not that the note is authorised.
  expect(await clinic.notasFiscais.getById(id)).toMatchObject({ ...beto, clientDocument: '11144477735' });
});

it('drafts a note anew in place of the one that nobody sent, and never of one that may be out', async () => {
  const mistyped = await draftFor('ch1');
  // Nobody sent the first draft, so the second takes its place and the first becomes rejected.
  // After a failed attempt the second may be out, and a third draft is refused.
  const { id } = await draftFor('ch1');
  expect(await clinic.notasFiscais.getById(mistyped.id)).toMatchObject({ status: 'rejected' });
  expect(await transmit(mistyped.id)).toMatchObject(alreadyInvoiced);
  isServerReachable = false;
  await transmit(id);
  expect(await draft('ch1')).toMatchObject(alreadyInvoiced);
});

it('sends a note again whose answer got lost, whatever became of its charge: it may be authorised', async () => {
  const { certificate } = clinic.notaFiscalUseCases;
  await certificate.importCertificate(new File([pfx], 'a1.pfx'), certificatePassword);
  // Two notes that part ways: the first is attempted while the server is unreachable, the second
  // is held back because the device is offline and so was never sent.
  const [lost, waiting] = [await draftFor('ch1'), await draftFor('ch2')];
  isServerReachable = false;
  await transmit(lost.id);
  vi.spyOn(clinic.networkMonitor, 'isOnline').mockReturnValue(false);
  expect(await transmit(waiting.id)).toMatchObject({ outcome: 'waiting' });

  isServerReachable = true;
  vi.spyOn(clinic.networkMonitor, 'isOnline').mockReturnValue(true);
  for (const id of ['ch1', 'ch2']) await clinic.charges.upsert(aCharge({ id, status: 'cancelled' }));
  // Both charges are cancelled by now. The note that may already be authorised still goes out to
  // get its answer, while the one that never left is rejected.
  expect(await transmit(lost.id)).toMatchObject({ outcome: 'authorized' });
  expect(await transmit(waiting.id)).toMatchObject({ success: false });
  expect(await clinic.notasFiscais.getById(waiting.id)).toMatchObject({ status: 'rejected' });
});
