/*
 * Tests what stands on the paper, from stored records to printed text. The clinic runs with a
 * stubbed native shell, so no window is needed and the HTML handed over can be read back. Most
 * tests store visits, charges and payments, print, and then look up the text that follows a label.
 * They cover money, names, signatures, provisional numbers and the dossier of a batch.
 */
import type { ClinicContainer } from '@tests/support/clinic-container.ts';
import { stubNativeShell } from '@tests/support/native-shell.ts';
import {
  aCharge,
  anAnimal,
  anEncounter,
  anEncounterItem,
  anInstallment,
  aPayment,
} from '@tests/support/records.ts';
import { stubStringStorage } from '@tests/support/string-storage.ts';
import { openTestClinic, TEST_NOW } from '@tests/support/test-clinic.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDefaultCompanyProfile } from '@/admin/model/company-profile.ts';
import { createAnimalClinicalSnapshot, type Encounter } from '@/encounters/domain/model/encounter.ts';
import { createEmptyVitalSigns } from '@/encounters/domain/model/vital-signs.ts';
import { type BatchClose, createBatchClose } from '@/finance/model/batch-close.ts';
import { createEncounterFinancialSnapshot } from '@/finance/model/charge.ts';
import { clearDeviceKey, setDeviceKey } from '@/platform/device-values.ts';
import type { EncounterPrintInput } from '../model/encounter-document/encounter-print-input.ts';

/**
 * The two differ in what counts for signing: one has a registration as a veterinarian, the other
 * has none.
 */
const ANA = { userId: 'user_vet', fullName: 'Ana Prado', crmv: 'CRMV-MG 4321' };
const RECEPTION = { userId: 'user_desk', fullName: 'Sônia Reis', crmv: null };

let clinic: ClinicContainer;
let shell: ReturnType<typeof stubNativeShell>;

beforeEach(async () => {
  stubStringStorage();
  clinic = await openTestClinic();
  shell = stubNativeShell();
});
afterEach(() => void vi.unstubAllGlobals());

/** The text of the paper, one line for each heading, cell or paragraph. */
function readPaper(): string[] {
  // The last paper printed, so a test may print several times and read after each. With nothing
  // printed the list is empty, and a check that some text is missing would pass.
  const page = shell.printed.at(-1)?.html ?? '';
  // Scripts, styles and the title go together with their content, as it would otherwise count as
  // text. Entities are left encoded, which lets a test see that typed text was escaped.
  return page
    .replace(/<(script|style|title)[\s\S]*?<\/\1>/g, '')
    .split(/<[^>]+>/)
    .map((text) => text.replace(/\s+/g, ' ').trim())
    .filter(Boolean);
}

/** What stands beside a label. */
const printedBeside = (label: string) => readPaper()[readPaper().lastIndexOf(label) + 1];

async function print(encounter: Encounter, input: Partial<EncounterPrintInput> = {}): Promise<void> {
  await clinic.encounterPrinting.orchestrateEncounterPrint({ encounter, ...input });
}

/** A visit that was billed for 300 reais, of which nothing had been paid then. */
async function aBilledVisit(known: Partial<Encounter> = {}): Promise<Encounter> {
  const billed = createEncounterFinancialSnapshot('client_ana', 'Ana Souza', 'encounter_finalize');
  // What the test gives comes last, so it can replace the status and even the whole snapshot.
  const visit = anEncounter({
    status: 'completed',
    financialSnapshot: { ...billed, totalAmount: 300, openAmount: 300 },
    ...known,
  });
  // Stored as well as returned: printing a visit takes the object, but the dossier reads its
  // visits from the store.
  await clinic.encounters.upsert(visit);
  return visit;
}

async function aClosedBatch(visits: readonly Encounter[], known: Partial<BatchClose> = {}) {
  // By default completed and with a charge id, which a batch needs to count as billed. The id is
  // fixed too, so another batch beside it in the same test has to bring its own.
  const batch: BatchClose = {
    ...createBatchClose({
      id: 'batch',
      batchNumber: 'LOTE-2026-7QX2',
      clientId: 'client_ana',
      clientName: 'Ana Souza',
      encounterIds: visits.map(({ id }) => id),
      totalAmount: 600,
      idempotencyKey: '',
      executedByUserId: 'user_vet',
      now: TEST_NOW,
    }),
    status: 'completed',
    completedAt: TEST_NOW,
    chargeId: 'charge',
    ...known,
  };
  await clinic.batchCloses.upsert(batch);
  return batch;
}

it.each([
  ['CNPJ', 'Prado Veterinária Ltda'],
  ['CPF', 'Ana Prado'],
])('names whoever a Pix key of type %s belongs to', async (pixKeyType, holder) => {
  const company = {
    ...createDefaultCompanyProfile(),
    legalName: 'Prado Veterinária Ltda',
    technicalResponsibleName: 'Ana Prado',
    pixKeyType,
  };
  await print(anEncounter(), { type: 'receipt', company });
  // Reads the text after the last "Titular". Were the label missing, this would give the first
  // text of the paper, not undefined.
  expect(printedBeside('Titular')).toBe(holder);
});

it('prints what the vet has just typed, not the copy of the last save', async () => {
  // At first the test sets a diagnosis only in this saved snapshot, so the first print has to take
  // it from there.
  const saved = createAnimalClinicalSnapshot('animal_estrela', 'e1', '', '');
  saved.clinicalRecord.diagnosis = 'Cólica';
  const visit = anEncounter({ animalClinicalSnapshots: { animal_estrela: saved } });
  await print(visit);
  expect(printedBeside('Diagnóstico')).toBe('Cólica');

  // The same object is changed and nothing is saved, as while typing. From here on the visit's own
  // record wins over the snapshot.
  visit.vitalSigns = { animal_estrela: { ...createEmptyVitalSigns(), temperature: 38.5 } };
  visit.clinicalRecord.diagnosis = 'Cólica "espasmódica" <leve>';
  await print(visit);
  expect(printedBeside('Diagnóstico')).toBe('Cólica &quot;espasmódica&quot; &lt;leve&gt;');
  expect(printedBeside('Temperatura (°C)')).toBe('38.5');
  await print(visit, { type: 'receipt' });
  expect(readPaper()).not.toContain('Prontuário Clínico');
});

it('asks for what is owed now, not on the day of billing', async () => {
  const visit = await aBilledVisit();
  await print(visit);
  // No charge is stored yet, so the 300 of the snapshot is all there is to go by.
  expect(printedBeside('Saldo em aberto')).toBe('R$ 300,00');

  await clinic.charges.upsert(aCharge({ id: 'charge', encounterId: visit.id, total: 300 }));
  await clinic.installments.upsert(anInstallment({ amount: 300, totalDue: 300 }));
  await clinic.payments.upsert(aPayment({ amount: 200 }));
  await print(visit);
  // Now the charge decides: 300 less the 200 paid leaves 100, although the snapshot still says
  // 300.
  expect(printedBeside('Saldo em aberto')).toBe('R$ 100,00');

  await clinic.payments.upsert(aPayment({ amount: 100 }));
  await print(visit);
  // The second payment adds to the first, 200 + 100 = 300, and with nothing left to pay the line
  // disappears altogether.
  expect(readPaper()).not.toContain('Saldo em aberto');

  // Reopened, and a line was added since.
  await print({ ...visit, status: 'in_progress' }, { items: [anEncounterItem({ unitPrice: 450 })] });
  // A reopened visit is priced by its lines, 450, and not by the 300 in the snapshot it still
  // carries.
  expect(printedBeside('Total')).toBe('R$ 450,00');
});

it('asks nothing for a visit that was taken out of its batch and cancelled', async () => {
  // The snapshot still has 300 open and no charge contradicts it; the status alone has to silence
  // the claim.
  await print(await aBilledVisit({ status: 'cancelled' }));
  expect(readPaper()).not.toContain('Saldo em aberto');
});

it('confirms no money that was given back', async () => {
  const billed = createEncounterFinancialSnapshot('client_ana', 'Ana Souza', 'encounter_finalize');
  const visit = await aBilledVisit({
    financialSnapshot: { ...billed, totalAmount: 300, amountReceivedNow: 300 },
  });
  const charge = aCharge({ id: 'charge', encounterId: visit.id, total: 300 });
  const payment = aPayment({ amount: 300 });
  await clinic.charges.upsert(charge);
  await clinic.installments.upsert(anInstallment({ amount: 300, totalDue: 300 }));
  await clinic.payments.upsert(payment);
  await print(visit);
  expect(printedBeside('Recebido no ato')).toBe('R$ 300,00');

  const reversal = { entryType: 'reversal', reversalOfPaymentId: payment.id } as const;
  // Giving money back is an entry of its own with a positive amount that points to the payment.
  // The two cancel out, so 300 is open again.
  await clinic.payments.upsert(aPayment({ amount: 300, ...reversal }));
  await print(visit);
  expect(readPaper()).not.toContain('Recebido no ato');
  expect(printedBeside('Saldo em aberto')).toBe('R$ 300,00');

  // The same visit now shares a batch with a second one of the same price.
  const together = [visit, await aBilledVisit()].map((each) => ({
    ...each,
    status: 'batch_finalized' as const,
    batchCloseGroupId: 'batch',
  }));
  for (const each of together) await clinic.encounters.upsert(each);
  const amounts = { grossAmount: 600, totalAmount: 600 };
  // Keeps the id of the charge but moves it from the visit to the batch, now over 600. The earlier
  // payment and its reversal stay with it and still add up to nothing.
  await clinic.charges.upsert({ ...charge, ...amounts, encounterId: null, batchCloseId: 'batch' });
  await clinic.payments.upsert(aPayment({ amount: 100 }));
  await aClosedBatch(together);
  await print(together[0] ?? visit);
  // Only the new 100 counts, and two visits of 300 each get half of it.
  expect(printedBeside('Recebido no ato')).toBe('R$ 50,00');
  // The snapshot says 49.99 and the visit's share is 50.00. A cent lost in dividing must not
  // appear as money received later.
  const oddCent = { ...billed, totalAmount: 300, amountReceivedNow: 49.99 };
  await print({ ...(together[0] ?? visit), financialSnapshot: oddCent });
  expect(readPaper()).not.toContain('Recebido depois');
  // The other one is being corrected.
  await clinic.encounters.upsert(anEncounter({ id: together[1]?.id ?? '', status: 'in_progress' }));
  await print(together[0] ?? visit);
  // The share is still half of the 100, although the other visit is no longer finalized. Dividing
  // among the remaining visits alone would give 100.
  expect(printedBeside('Recebido no ato')).toBe('R$ 50,00');
});

it('says why less was received than the visit costs', async () => {
  const visit = await aBilledVisit();
  // The discount was granted on payment: 300 was billed, 10 was let off on the installment, and
  // 290 settles the rest.
  const charge = aCharge({ id: 'charge', encounterId: visit.id, total: 290, netAmount: 300 });
  await clinic.charges.upsert(charge);
  await clinic.installments.upsert(anInstallment({ amount: 300, discountAmount: 10, totalDue: 290 }));
  await clinic.payments.upsert(aPayment({ amount: 290 }));
  await print(visit);
  expect(printedBeside('Recebido depois')).toBe('R$ 290,00');
  expect(printedBeside('Desconto na baixa')).toBe('− R$ 10,00');
  expect(printedBeside('Total')).toBe('R$ 300,00');
});

it.each([
  [90, 'R$ 360,00'],
  [20, 'R$ 290,00'],
])('adds up also where a colleague added a line of R$ %d to the closed visit', async (added, subtotal) => {
  // Driving costs 10 × 3 = 30, which with the line of 270 makes the 300 that was billed.
  const visit = await aBilledVisit({ kmRidden: 10, kmRateApplied: 3 });
  const items = [270, added].map((totalPrice) => anEncounterItem({ totalPrice }));
  await print(visit, { items });
  const rows = ['Subtotal', 'Deslocamento', 'Ainda sem cobrança', 'Total'];
  // With 90 added the column reads 360 + 30 − 90 = 300, with 20 added 290 + 30 − 20 = 300. The
  // total stays at what was billed, and the extra line is shown as not yet charged.
  expect(rows.map(printedBeside)).toEqual([subtotal, 'R$ 30,00', `− R$ ${added},00`, 'R$ 300,00']);
});

it('names each owner who still has a charge, with what it lacks', async () => {
  const visit = await aBilledVisit();
  const owners = ['Ana', 'Bia', 'Caio'].map((clientName) => ({
    clientId: clientName,
    clientName,
    amount: 100,
    paidAmount: 0,
  }));
  // Changes the snapshot of the object that is then printed. In it nobody has paid anything, so
  // the amounts expected below can only come from the charges.
  Object.assign(visit.financialSnapshot ?? {}, { ownerSplitGroupId: 'split', ownerSplit: owners });
  for (const [clientId, paidAmount, status] of [
    ['Ana', 100, 'paid'],
    ['Bia', 40, 'partial'],
    ['Caio', 0, 'cancelled'],
  ] as const) {
    const charge = { encounterId: visit.id, clientId, paidAmount, status, ownerSplitGroupId: 'split' };
    await clinic.charges.upsert(aCharge(charge));
  }
  await print(visit);
  // Ana has paid all of her 100, and Bia's 40 leave 60. Caio's charge is cancelled, so he is not
  // listed at all.
  expect(readPaper()).toEqual(expect.arrayContaining(['Quitado', 'Parcial · em aberto R$ 60,00']));
  expect(readPaper()).not.toContain('Caio');
});

it('names who has an owner’s share since two clients were merged, and what they paid', async () => {
  const visit = await aBilledVisit();
  const owners = ['ana', 'bia'].map((clientId) => ({
    clientId,
    clientName: clientId,
    amount: 100,
    paidAmount: 0,
  }));
  Object.assign(visit.financialSnapshot ?? {}, { ownerSplitGroupId: 'split', ownerSplit: owners });
  // Both charges belong to the client "ana", while the snapshot still gives one of the shares to
  // "bia".
  const ana = { encounterId: visit.id, ownerSplitGroupId: 'split', clientId: 'ana', clientName: 'Ana Teles' };
  await clinic.charges.upsert(aCharge({ ...ana, id: 'charge_ana' }));
  await clinic.charges.upsert(aCharge({ ...ana, id: 'charge_bia', paidAmount: 100, status: 'paid' }));
  await print(visit);
  // Filtering keeps the order of the paper, so each name is followed by the state of its own
  // share. The old name is among the words looked for, and would break the comparison if it were
  // still printed.
  const shares = readPaper().filter((text) => ['Ana Teles', 'Em aberto', 'Quitado', 'bia'].includes(text));
  expect(shares).toEqual(['Ana Teles', 'Em aberto', 'Ana Teles', 'Quitado']);
});

it('lets nobody sign as a veterinarian who is none, or is not the visit’s', async () => {
  const vet = 'Médico Veterinário Responsável';
  await print(anEncounter(), { responsibleVet: ANA, printedBy: RECEPTION });
  // The title stands in two places, and both must follow the veterinarian who was given, not the
  // receptionist who prints.
  expect(readPaper().filter((text) => text === vet)).toHaveLength(2);
  expect(readPaper()).toEqual(expect.arrayContaining(['CRMV-MG 4321', 'Impresso por: Sônia Reis']));

  await print(anEncounter(), { printedBy: RECEPTION });
  expect(readPaper()).not.toContain(vet);
  // With no veterinarian given and none printing, both places fall back to the neutral title.
  expect(readPaper().filter((text) => text === 'Responsável documental')).toHaveLength(2);

  // No registration is found for this user, so there is no other veterinarian to name and the one
  // who prints keeps the title.
  await print(anEncounter({ responsibleUserId: 'user_gone' }), { printedBy: ANA });
  expect(readPaper()).toContain(vet);
  const gone = { fullName: 'Rui Braga', crmv: 'CRMV-SP 1' };
  // From here on each user looked up is this one, also in the dossiers below.
  vi.spyOn(clinic.users, 'getById').mockResolvedValue(gone as never);
  await print(anEncounter({ responsibleUserId: 'user_gone' }), { printedBy: ANA });
  expect(readPaper()).not.toContain(vet);
  expect(printedBeside('Veterinário')).toBe('Rui Braga — CRMV-SP 1');

  // Printed by the veterinarian responsible for it, this visit needs no look at the users, so the
  // stub above does not touch it.
  const visits = [await aBilledVisit({ responsibleUserId: ANA.userId })];
  const printDossier = async () => {
    const { id: batchCloseId } = await aClosedBatch(visits);
    await clinic.batchDossierPrinting.orchestrateBatchCloseDossierPrint({ batchCloseId, printedBy: ANA });
  };
  await printDossier();
  expect(readPaper()).toContain(vet);
  // The closure reads the list anew, so the second dossier covers both visits.
  visits.push(await aBilledVisit({ responsibleUserId: 'user_gone' }));
  await printDossier();
  // One visit of another veterinarian is enough to take the title off the whole dossier.
  expect(readPaper()).not.toContain(vet);
  expect(printedBeside('Veterinário')).toBe('Rui Braga — CRMV-SP 1');
});

it('marks a number as provisional only on the device that gave it, until the server has seen it', async () => {
  const visit = anEncounter();
  const number = 'ATD-2026-00001 (provisório)';
  await clinic.charges.upsert(aCharge({ id: 'charge', encounterId: visit.id }));
  const isMarked = async () => {
    await print(visit);
    const onVisit = printedBeside('Nº Atendimento') === number;
    await clinic.financeiroUseCases.receipts.print({ chargeId: 'charge', issuer: null, printWindow: null });
    // The receipt must agree with the visit about the mark, so each call checks both papers.
    expect(readPaper().includes(`Atendimento: ${number}`)).toBe(onVisit);
    return onVisit;
  };
  const records = clinic.foundation.createRecordWriters();
  await clinic.encounters.upsert(visit);
  // The visit was already stored when this change was made. What waits to be sent is no creation,
  // so the number was not given here.
  await records.encounters.put({ ...visit, tags: ['pulled, and changed here'] });
  setDeviceKey('device-key');
  expect(await isMarked()).toBe(false);

  // Removed and written again through the record writers, the visit now waits as one created on
  // this device, and its number may still clash.
  await clinic.encounters.remove(visit.id);
  await records.encounters.put(visit);
  expect(await isMarked()).toBe(true);
  clearDeviceKey();
  // Nobody else could have given it.
  expect(await isMarked()).toBe(false);

  setDeviceKey('device-key');
  // A revision from the server settles it, even with the creation still waiting: the revision is
  // looked at first.
  const known = { id: 's', entityName: 'encounters', entityId: visit.id, remoteRevision: '7' };
  await clinic.syncRecords.save({ ...known, syncStatus: 'synced', updatedAt: TEST_NOW });
  expect(await isMarked()).toBe(false);
});

it('prints the dossier of the batch in force, with what its charge lacks', async () => {
  // Both visits still point to the replaced batch, so what they owe has to be found by way of its
  // successor.
  const closed = { status: 'batch_finalized', batchCloseGroupId: 'old' } as const;
  const late = await aBilledVisit({ ...closed, encounterDate: '2026-03-01' });
  const early = await aBilledVisit({
    ...closed,
    encounterDate: '2026-01-05',
    animalIds: [],
    animalNames: [],
  });
  // The later visit comes first in the batch, so the order by date on the paper cannot come from
  // here.
  const visits = [late, early];
  const replaced = await aClosedBatch(visits, {
    id: 'old',
    status: 'cancelled',
    supersededByBatchId: 'batch',
  });
  await aClosedBatch(visits);
  await clinic.charges.upsert(
    aCharge({ id: 'charge', batchCloseId: 'batch', total: 600, installmentCount: 2 }),
  );
  // Two installments of 300 make up the 600. The 400 paid covers the first and 100 of the second,
  // which leaves 200; the superseded third must not be counted.
  const parts = { amount: 300, totalDue: 300, totalInstallments: 2 };
  await clinic.installments.upsert(anInstallment({ ...parts, dueAt: '2026-04-01T00:00:00.000Z' }));
  await clinic.installments.upsert(anInstallment({ ...parts, installmentNumber: 2, dueAt: '2026-05-01' }));
  await clinic.installments.upsert(anInstallment({ ...parts, supersededAt: TEST_NOW }));
  await clinic.payments.upsert(aPayment({ amount: 400 }));

  await clinic.batchDossierPrinting.orchestrateBatchCloseDossierPrint({
    batchCloseId: replaced.id,
    printedBy: RECEPTION,
  });

  const paper = readPaper();
  expect(shell.printed.at(-1)?.name).toBe('DOSSIE-LOTE_LOTE-2026-7QX2_ANA-SOUZA');
  // The replaced batch was asked for, but the paper is that of its successor and so bears no such
  // mark.
  expect(paper).not.toContain('SUBSTITUÍDO/CANCELADO');
  expect(paper).toEqual(
    expect.arrayContaining([
      'Recebido: R$ 400,00 · Saldo: R$ 200,00',
      '1 paga · 1 parcial',
      'Venc.: 01/04/2026',
      'Sem animal vinculado',
    ]),
  );
  expect(paper.filter((text) => text.startsWith('Atenção documental'))).toHaveLength(1);
  // The dates appear in two places, each time with January before March.
  expect(paper.filter((text) => /^(05\/01|01\/03)\/2026$/.test(text))).toEqual([
    '05/01/2026',
    '01/03/2026',
    '05/01/2026',
    '01/03/2026',
  ]);
  // 200 reais over two visits of the same price.
  expect(
    paper.filter((text, index) => paper[index - 1] === 'Saldo em aberto' && text === 'R$ 100,00'),
  ).toHaveLength(2);
  // Printed alone, the visit asks for the same half of the 200 as in the dossier.
  await print(late);
  expect(printedBeside('Saldo em aberto')).toBe('R$ 100,00');
});

it('calls a horse in the dossier and beside its bill as it is called by now', async () => {
  const visit = await aBilledVisit({ status: 'batch_finalized', batchCloseGroupId: 'batch' });
  await aClosedBatch([visit]);
  await clinic.charges.upsert(aCharge({ id: 'charge', batchCloseId: 'batch', total: 300 }));
  // Only the animal gets the new name; the stored visit keeps the old one.
  await clinic.animals.upsert(anAnimal({ id: 'animal_estrela', name: 'Estrela do Sul' }));
  await clinic.batchDossierPrinting.orchestrateBatchCloseDossierPrint({ batchCloseId: 'batch' });
  expect(readPaper()).toContain('Estrela do Sul');
  // Compares whole texts, so the new name does not count as a match although it begins with the
  // old one.
  expect(readPaper()).not.toContain('Estrela');
  const detail = await clinic.financeiroUseCases.receivables.loadDetail('charge');
  expect(detail?.batch?.visits).toMatchObject([{ animalNames: ['Estrela do Sul'] }]);
});

it("doesn't take a batch's cancelled bill for a discount", async () => {
  const visit = await aBilledVisit({ status: 'batch_finalized', batchCloseGroupId: 'batch' });
  await aClosedBatch([visit]);
  // A cancelled bill no longer asks for the 300, and that gap to the visit's price must not be
  // explained as a discount.
  await clinic.charges.upsert(
    aCharge({ id: 'charge', batchCloseId: 'batch', total: 300, status: 'cancelled' }),
  );
  await print(visit);
  expect(readPaper()).not.toContain('Desconto do lote');
});

it('shares a visit as a PDF, and prints it when the shell cannot make one', async () => {
  const share = () =>
    clinic.encounterPrinting.orchestrateEncounterPrint(
      { encounter: anEncounter(), type: 'quote' },
      null,
      'share-pdf',
    );
  await share();
  expect(shell.sharedPdfs).toMatchObject([{ fileName: 'ORCAMENTO_ATD-2026-00001_ANA-SOUZA' }]);

  vi.spyOn(console, 'warn').mockReturnValue();
  // Without the plugin the shell cannot make a PDF, and the same call has to end in printing.
  delete shell.plugins.OstPdf;
  await share();
  // Exactly one entry: the first share went out as a PDF and printed nothing.
  expect(shell.printed).toMatchObject([{ name: 'ORCAMENTO_ATD-2026-00001_ANA-SOUZA' }]);
});
