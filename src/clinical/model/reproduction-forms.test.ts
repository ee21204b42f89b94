/*
 * Checks how covers, exams, protocols and births typed into forms change a mare's ficha: her
 * status, the cover that counts, the expected date of birth, and which entries are refused. Most
 * cases start from one empty ficha and chain the `with…` functions, each working on what the one
 * before returned. A form made from an existing entry corrects that entry, while a fresh form adds
 * one. Today is faked as 13 February 2026 unless a test moves it, and many of the dates are chosen
 * around that day.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ReproductionFicha } from './reproduction.ts';
import {
  buildFicha,
  createCoverForm,
  createExamForm,
  createFichaForm,
  createFoalingForm,
  createProtocolForm,
  withCover,
  withExam,
  withFindings,
  withFoaling,
  withProtocol,
} from './reproduction-forms.ts';
import { gestationOf, mayFoal, summarizeFichas } from './reproduction-list.ts';

// Only `Date` is faked, so real timers keep running. The time has no offset and is local, which
// keeps the day at the 13th in whatever zone the tests run.
beforeEach(() => {
  // After nine in the evening the day of Greenwich is already tomorrow.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-02-13T22:30:00') });
});
// Also ends any date that a test set for itself, which would otherwise reach the next one.
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Shared by the tests, so the functions under test must return new fichas and leave this one
 * unchanged.
 */
const empty = buildFicha({ ...createFichaForm(), animalId: 'a1', animalNome: 'Lua' }, 'f1');
/**
 * The typed fields override the defaults of a fresh form. A typed object that itself comes from
 * `createCoverForm(entry)` makes this a correction.
 */
const cover = (ficha: ReproductionFicha, typed: object) =>
  withCover(ficha, { ...createCoverForm(), ...typed });

it('expects the foal by the last known ovulation', () => {
  const covered = cover(empty, { dataCobertura: '2025-03-08' });
  const ovulation = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2025-03-10' };
  // The expected day is 340 days after the ovulation: from 10 March 2025 that is 13 February 2026.
  // The first cover, two days earlier, belongs to the same heat and stays the main one.
  const confirmed = cover(covered, { dataCobertura: '2025-03-10', ...ovulation });
  const known = { dataOvulacao: '2025-03-10', dataPrevistaParto: '2026-02-13T00:00:00.000Z' };
  expect(confirmed).toMatchObject({ status: 'coberta', dataCoberturaPrincipal: '2025-03-08', ...known });
  // Confirmed but without a date, this ovulation must not wipe out the one already known.
  const repeated = cover(confirmed, { dataCobertura: '2025-03-11', ovulacaoConfirmada: true });
  expect(repeated).toMatchObject(known);
  expect(cover(empty, {}).coberturas).toMatchObject([
    { tipoCobertura: 'monta_natural', dataCobertura: '2026-02-13' },
  ]);
  // A type that was cleared on purpose stays empty and does not fall back to the default.
  expect(cover(empty, { tipoCobertura: '' }).coberturas).toMatchObject([{ tipoCobertura: '' }]);
});

it.each([
  ['vazia', '2025-03-15', '2025-03-15', ''],
  // In heat again: that she stayed empty, nobody has to say first.
  ['coberta', '2025-03-31', '2025-03-31', ''],
  ['coberta', '2025-03-11', '2025-03-09', '2026-02-13T00:00:00.000Z'],
] as const)('counts for a mare that is %s and covered again on %s from %s', (status, day, from, expected) => {
  const confirmed = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2025-03-10' };
  const covered = cover(empty, { dataCobertura: '2025-03-09', ...confirmed });
  // The first cover is of 9 March. One on the 11th belongs to the same heat and changes nothing;
  // one on the 31st, 22 days later, starts a new count and clears the expected date. For an empty
  // mare even the 15th does.
  const again = cover({ ...covered, status }, { dataCobertura: day });
  expect(again).toMatchObject({ dataCoberturaPrincipal: from, dataPrevistaParto: expected });
  // Starting a new count drops no earlier cover.
  expect(again.coberturas).toHaveLength(2);
});

it('takes no ovulation of another year for that of a cover, whichever of the two was mistyped', () => {
  const confirm = (dataCobertura: string, dataOvulacaoConfirmada: string) =>
    cover(empty, { dataCobertura, ovulacaoConfirmada: true, dataOvulacaoConfirmada });
  // The two days lie 364 days apart here and 366 in the next case, with the ovulation once before
  // and once after the cover: the distance is checked both ways.
  expect(() => confirm('2026-01-03', '2025-01-04')).toThrow(/364 dias da cobertura/);
  expect(() => confirm('2025-01-03', '2026-01-04')).toThrow(/366 dias da cobertura/);
  // An embryo of another mare.
  expect(confirm('2026-01-11', '2026-01-03').dataOvulacao).toBe('2026-01-03');
});

it('counts from the last heat, in whatever order its covers are entered', () => {
  const ovulation = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2025-03-10' };
  const again = cover(empty, { dataCobertura: '2025-03-31' });
  // The cover entered second is the older one, so its ovulation belongs to a heat that is over and
  // gives no expected date.
  const both = cover(again, { dataCobertura: '2025-03-09', ...ovulation });
  expect(both).toMatchObject({ dataCoberturaPrincipal: '2025-03-31', dataPrevistaParto: '' });
  // Nobody scanned her.
  const first = cover(cover(empty, { dataCobertura: '2025-03-09' }), { dataCobertura: '2025-03-12' });
  // Three days apart is still one heat, so the earlier cover counts. The one of the 31st below
  // begins another.
  expect(first.dataCoberturaPrincipal).toBe('2025-03-09');
  expect(cover(first, { dataCobertura: '2025-03-31' }).dataCoberturaPrincipal).toBe('2025-03-31');
});

it.each([
  [{ presencaEmbriao: true, gemelar: true }, 'gestante_gemelar'],
  [{ presencaEmbriao: true, ovulacao: true }, 'gestante'],
  [{ ovulacao: true }, 'diagnostico_pendente'],
  [{ resultado: 'positivo' }, 'vazia'],
])('an exam that finds %j makes the mare %s', (typed, status) => {
  // A result of "positivo" without a ticked embryo leaves her empty: `withExam` goes by the ticks,
  // and bringing result and ticks into line is the work of `withFindings`.
  const examined = withExam(empty, { ...createExamForm(), ...typed }, typed);
  expect(examined).toMatchObject({ status, exames: [{ batimentoCardiaco: null }] });
});

it.each([
  [{ resultado: 'gemelar' }, { resultado: 'positivo' }, 'gestante'],
  [{ resultado: 'positivo' }, { resultado: 'gemelar' }, 'gestante_gemelar'],
  [{ resultado: 'positivo' }, { resultado: 'inconclusivo' }, 'vazia'],
  [{}, { tamanhoEmbriao: '14,5' }, 'gestante'],
  [{ tamanhoEmbriao: '14,5' }, { resultado: 'negativo' }, 'vazia'],
  [{ resultado: 'inconclusivo' }, { tamanhoEmbriao: '9,5' }, 'vazia'],
])('has an exam that found %j at first, and then %j, make the mare %s', (first, then, status) => {
  // Each finding is applied to the form as the previous one left it. A positive result or a
  // measured embryo makes her pregnant, and a later "negativo" or "inconclusivo" takes that back.
  // An embryo measured after "inconclusivo" does not overrule it.
  const form = { ...createExamForm(), ...withFindings(createExamForm(), first) };
  expect(withExam(empty, { ...form, ...withFindings(form, then) }).status).toBe(status);
});

it('makes a mare pregnant once the scan is "Positivo" whose measured embryo an earlier program left unticked', () => {
  // The size is put in by a plain spread, past `withFindings`, so the embryo stays unticked as in
  // the stored exam.
  const kept = { ...createExamForm(), tamanhoEmbriao: '14' };
  const corrected = { ...kept, ...withFindings(kept, { resultado: 'positivo' }) };
  expect(withExam(empty, corrected).status).toBe('gestante');
});

it('counts a mare due today as foaling soon until she has foaled or lost her foal, and her gestation up to that day', () => {
  const ovulation = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2025-03-10' };
  // 340 days after this ovulation is today, so the mare is at the very edge of the period.
  const due = cover(empty, { dataCobertura: '2025-03-10', ...ovulation });
  expect(summarizeFichas([due]).foalingSoon).toBe(1);
  expect(summarizeFichas([{ ...due, status: 'vazia' }]).foalingSoon).toBe(0);
  // Born five days before the expected day, hence 335 days.
  const foaled = withFoaling(due, { ...createFoalingForm(), dataHoraParto: '2026-02-08T04:30' });
  expect(foaled).toMatchObject({ status: 'parida', parto: { diasGestacao: 335, colostracao: false } });
  // The count stops at the birth; up to today it would be 340.
  expect(gestationOf(foaled)).toBe(335);
  expect(summarizeFichas([foaled]).foalingSoon).toBe(0);
});

// A cover of 10 March 2025 is 340 days old, one of 10 January 2026 only 34. So short a time rules
// out a birth for a mare that is merely covered, but not for one known to be pregnant. An empty
// mare is refused in spite of the 340 days.
it.each([
  ['coberta', '2025-03-10', true],
  ['problema_reprodutivo', '2025-03-10', true],
  ['coberta', '2026-01-10', false],
  ['gestante', '2026-01-10', true],
  ['vazia', '2025-03-10', false],
] as const)('takes the birth of a mare that is %s, covered on %s: %s', (status, day, expected) => {
  expect(mayFoal({ ...cover(empty, { dataCobertura: day }), status })).toBe(expected);
});

it('corrects the birth of a foal, and leaves the mare as she is by then', () => {
  const born = { ...createFoalingForm(), dataHoraParto: '2026-02-08T23:30', pesoNascimento: '48,5' };
  const foaled = withFoaling(cover(empty, { dataCobertura: '2025-03-10' }), born);
  // What was typed comes back unchanged, the decimal comma and the local time included, so opening
  // a birth and saving it alters nothing.
  expect(createFoalingForm(foaled.parto)).toEqual({ ...born, id: foaled.parto?.id });
  // The ficha already has a birth, so this form corrects it: the entry keeps its id, and the
  // status the mare has reached since is not set back to "parida".
  const corrected = withFoaling({ ...foaled, status: 'em_estro' }, { ...born, placentaExpelida: true });
  const parto = { ...foaled.parto, placentaExpelida: true };
  expect(corrected).toEqual({ ...foaled, status: 'em_estro', parto });
});

it('takes no birth and no embryo of the year before for those of a mare that was covered only after it', () => {
  vi.setSystemTime(new Date('2027-01-02T12:30:00'));
  // The form starts from the birth the ficha has, if any, so a second call corrects it.
  const bear = (ficha: ReproductionFicha, day: string) =>
    withFoaling(ficha, { ...createFoalingForm(ficha.parto), dataHoraParto: `${day}T03:20` });
  const covered = cover(empty, { dataCobertura: '2026-01-25' });
  // Lying before a cover is not enough to be refused: 2 January is 23 days before this one and
  // fails, while at the end of the test a birth eight days before a cover is accepted.
  const refusal = /antes da cobertura de 25\/01\/2026: confira o ano/;
  expect(() => bear(covered, '2026-01-02')).toThrow(refusal);
  const scan = { ...createExamForm(), dataExame: '2026-01-02' };
  expect(() => withExam(covered, { ...scan, presencaEmbriao: true })).toThrow(refusal);
  // The same early date is fine for a scan that found no embryo, since it claims nothing about
  // this pregnancy.
  expect(withExam(covered, scan).exames).toHaveLength(1);
  const foaled = bear(covered, '2027-01-02');
  // From 25 January 2026 to 2 January 2027 are 342 days.
  expect(foaled.parto?.diasGestacao).toBe(342);
  expect(() => bear(foaled, '2026-01-02')).toThrow(refusal);
  // Her foal heat was entered first.
  expect(bear(cover(empty, { dataCobertura: '2026-12-28' }), '2026-12-20').status).toBe('parida');
});

it('takes no cover, scan, injection or birth of December with the number of the year that has just begun', () => {
  vi.setSystemTime(new Date('2027-01-04T12:30:00'));
  const refusal = /confira o ano/;
  // Typed in January 2027, December 2027 lies almost a year ahead; each kind of entry refuses it.
  expect(() => cover(empty, { dataCobertura: '2027-12-20' })).toThrow(refusal);
  const covered = cover(empty, { dataCobertura: '2026-01-20' });
  const exam = { ...createExamForm(), dataExame: '2027-12-20' };
  expect(() => withExam(covered, exam)).toThrow(refusal);
  expect(() => withExam(covered, { ...exam, presencaEmbriao: true })).toThrow(refusal);
  const injection = { ...createProtocolForm(), dataAplicacao: '2027-12-20' };
  expect(() => withProtocol(covered, injection)).toThrow(refusal);
  const birth = { ...createFoalingForm(), dataHoraParto: '2027-12-28T04:30' };
  expect(() => withFoaling(covered, birth)).toThrow(refusal);
  // Stored by an earlier version.
  vi.setSystemTime(new Date('2026-01-04T12:30:00'));
  // Seen from 4 January 2026, this cover lies in the future.
  const stored = {
    ...covered,
    coberturas: covered.coberturas.map((each) => ({ ...each, dataCobertura: '2026-12-20' })),
  };
  // The wrong date was there before and is not touched, so another field can still be corrected.
  // Checking unchanged dates as well would lock such an entry.
  const mended = cover(stored, { ...createCoverForm(stored.coberturas[0]), garanhaoNome: 'Trovão' });
  expect(mended.coberturas).toMatchObject([{ garanhaoNome: 'Trovão' }]);
});

it('takes nothing of the next foal into a ficha that has its birth, but a cover of before it that is entered late', () => {
  const pregnant = cover(empty, { dataCobertura: '2025-03-10' });
  const foaled = withFoaling(pregnant, { ...createFoalingForm(), dataHoraParto: '2026-02-05T23:30' });
  const correct = (ficha: ReproductionFicha, typed: object) =>
    cover(ficha, { ...createCoverForm(ficha.coberturas[0]), ...typed }).coberturas;
  const refusal = /parto de 05\/02\/2026.*comece uma nova/;
  // The default date is today, eight days after the birth, so the cover would belong to the next
  // foal.
  expect(() => cover(foaled, {})).toThrow(refusal);
  // The day of the birth itself is already too late for a cover.
  expect(() => correct(foaled, { dataCobertura: '2026-02-05' })).toThrow(refusal);
  const scan = (ficha: ReproductionFicha, typed: object) =>
    withExam(ficha, { ...createExamForm(), ...typed });
  expect(() => scan(foaled, { presencaEmbriao: true })).toThrow(refusal);
  // A scan without an embryo is accepted after the birth and leaves her status alone.
  expect(scan(foaled, { foliculoDominante: '38' }).status).toBe('parida');
  // Moving the cover within the time before the birth is allowed.
  expect(correct(foaled, { dataCobertura: '2025-03-08' })).toMatchObject([{ dataCobertura: '2025-03-08' }]);
  expect(cover(foaled, { dataCobertura: '2025-03-12' }).status).toBe('parida');
  // Covered in her foal heat before anybody entered the birth, which then had no button.
  expect(() => cover({ ...pregnant, status: 'gestante' }, {})).toThrow(/Gestante há 340 dias.*antes o parto/);
  // A lost pregnancy needs no birth first, so a new cover is taken straight away.
  expect(cover({ ...pregnant, status: 'abortada' }, {}).status).toBe('coberta');
  // Stored by an earlier version.
  const again = { ...foaled, coberturas: cover(empty, {}).coberturas };
  // The stored cover comes after the birth, but its date is not what changes here, so the
  // correction goes through.
  expect(correct(again, { garanhaoNome: 'Trovão' })).toMatchObject([{ garanhaoNome: 'Trovão' }]);
  // With a cover later than the birth on file, an embryo belongs to the next pregnancy and is
  // accepted.
  expect(scan(again, { presencaEmbriao: true }).status).toBe('gestante');
});

it('counts by the corrected day of a cover, and by an ovulation that was confirmed later', () => {
  const mistyped = cover(empty, { dataCobertura: '2024-03-09', motilidade: '62,5', observacoes: 'Baia 2' });
  const form = createCoverForm(mistyped.coberturas[0]);
  expect(form).toMatchObject({ motilidade: '62,5', observacoes: 'Baia 2' });
  const ovulation = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2025-03-10' };
  // The form carries the id of the cover, so the list still holds one entry, and the main cover
  // and expected date are worked out again from the corrected day.
  const corrected = withCover(mistyped, { ...form, dataCobertura: '2025-03-09', ...ovulation });
  expect(corrected).toMatchObject({
    coberturas: [{ ...mistyped.coberturas[0], dataCobertura: '2025-03-09', ...ovulation }],
    dataCoberturaPrincipal: '2025-03-09',
    dataPrevistaParto: '2026-02-13T00:00:00.000Z',
  });
  // The cover of the day before was entered after it.
  const both = cover(cover(empty, { dataCobertura: '2025-03-09' }), { dataCobertura: '2025-03-08' });
  // Confirming the ovulation on a stored cover is enough to give the expected date, 340 days after
  // 10 March 2025.
  const confirmed = withCover(both, { ...createCoverForm(both.coberturas[1]), ...ovulation });
  expect(confirmed).toMatchObject({ dataPrevistaParto: '2026-02-13T00:00:00.000Z' });
  // She was empty before this cover, so the count starts anew on 1 May.
  const again = cover({ ...corrected, status: 'vazia' }, { dataCobertura: '2025-05-01' });
  const past = createCoverForm(again.coberturas[0]);
  const unchanged = { dataCoberturaPrincipal: '2025-05-01', dataPrevistaParto: '' };
  // The corrected ovulation belongs to the pregnancy that ended and must not bring its expected
  // date back.
  expect(withCover(again, { ...past, dataOvulacaoConfirmada: '2025-03-11' })).toMatchObject(unchanged);
});

it('takes the state of a mare from a corrected finding, not from a word mended in an old scan', () => {
  const scanned = withExam(
    empty,
    { ...createExamForm(), presencaEmbriao: true },
    { batimentoCardiaco: true },
  );
  const lost: ReproductionFicha = { ...scanned, status: 'vazia' };
  const form = createExamForm(scanned.exames[0]);
  // Only the remark differs, so the embryo still ticked in this scan does not make her pregnant
  // again. The heartbeat found earlier survives too.
  const mended = withExam(lost, { ...form, observacoes: 'Corno direito' }, {});
  expect(mended).toMatchObject({ status: 'vazia', exames: [{ batimentoCardiaco: true }] });
  // Here a finding changes, so the status follows it.
  expect(withExam(scanned, { ...form, gemelar: true }, {}).status).toBe('gestante_gemelar');
});

it('leaves a mare as she is by now when an old scan is corrected, and undoes what a mistaken tick made of her', () => {
  const examine = (ficha: ReproductionFicha, typed: object, minute: number) => {
    // Each scan gets its own minute, so that two of one day don't share an instant. The month
    // counts from 0, so 1 is February.
    vi.setSystemTime(new Date(2026, 1, 14, 8, minute));
    return withExam(ficha, { ...createExamForm(), ...typed }, {});
  };
  const correct = (ficha: ReproductionFicha, place: number, typed: object) =>
    withExam(ficha, { ...createExamForm(ficha.exames[place]), ...typed }, {}).status;
  const covered = cover(empty, { dataCobertura: '2026-02-13' });
  const pregnant = examine(examine(covered, {}, 1), { presencaEmbriao: true }, 2);
  // A newer scan has found the embryo, so an ovulation ticked in the older one changes nothing.
  expect(correct(pregnant, 0, { ovulacao: true })).toBe('gestante');
  // With the embryo unticked in the latest scan she goes back to what the cover made of her.
  expect(correct(pregnant, 1, { presencaEmbriao: false })).toBe('coberta');
  const foaled = withFoaling(pregnant, createFoalingForm());
  expect(correct(foaled, 1, { gemelar: true })).toBe('parida');
  // Covered again before somebody else's birth came in, she carries another foal.
  const ovulation = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2026-03-01' };
  // The birth is taken away while the cover is added, since a cover after a birth is refused, and
  // then put back.
  const again = { ...cover({ ...foaled, parto: null }, ovulation), parto: foaled.parto };
  // Saving the older birth unchanged is accepted although a later cover now exists.
  expect(withFoaling(again, createFoalingForm(again.parto)).parto).toEqual(foaled.parto);
  vi.setSystemTime(new Date(2027, 0, 20, 8));
  // Counted from the ovulation of 1 March 2026, not up to the earlier birth: 20 January 2027 is
  // day 325.
  expect(gestationOf(again)).toBe(325);
  // Fifteen days remain until day 340, and the birth on file does not count as that of this foal.
  expect(summarizeFichas([again]).foalingSoon).toBe(1);
});

it('leaves a mare in foal, or foaled, when what came before is entered only afterwards', () => {
  const scan = (ficha: ReproductionFicha, dataExame: string, typed: object) =>
    withExam(ficha, { ...createExamForm(), dataExame, ...typed }, {});
  const late = { dataCobertura: '2025-03-10' };
  // Pregnant, but without a cover on file, as when the ficha was opened late.
  const inFoal: ReproductionFicha = { ...empty, status: 'gestante', dataInicio: '2026-02-10T12:00:00Z' };
  const registered = cover(inFoal, late);
  // The second late cover falls into the same heat, so the first still counts.
  expect(cover(registered, { dataCobertura: '2025-03-12' })).toMatchObject({
    status: 'gestante',
    dataCoberturaPrincipal: '2025-03-10',
  });
  // Its date forgotten, it would be of today.
  expect(() => cover(inFoal, {})).toThrow(/informe a data da cobertura/);

  // The scan is entered before the cover, though it took place 16 days after it; adding the cover
  // must not turn her back to "coberta".
  const pregnant = cover(scan(empty, '2025-03-26', { presencaEmbriao: true }), late);
  expect(pregnant.status).toBe('gestante');
  // Entered last but made earlier, so the later scan still decides.
  expect(scan(pregnant, '2025-03-11', { ovulacao: true }).status).toBe('gestante');
  const foaled = withFoaling(pregnant, createFoalingForm());
  // This scan is older than the birth, so its embryo is the foal already born.
  expect(scan(foaled, '2025-05-10', { presencaEmbriao: true }).status).toBe('parida');

  // Typed as of a coming year, the cover kept the scan from counting.
  const mistyped = scan(cover(empty, { dataCobertura: '2026-03-10' }), '2026-02-10', {
    presencaEmbriao: true,
  });
  // Correcting the cover is enough: the stored scan now falls after it and counts again, without
  // being saved once more.
  const corrected = withCover(mistyped, { ...createCoverForm(mistyped.coberturas[0]), ...late });
  expect(corrected.status).toBe('gestante');
});

it('counts from the first of two covers of one day, though the other turns out to be of a later one', () => {
  // Both covers take today's date, 13 February, so the day alone can't tell them apart.
  const twice = cover(cover(empty, {}), {});
  const correct = (typed: object) => withCover(twice, { ...createCoverForm(twice.coberturas[1]), ...typed });
  // Moved to the 15th, the second cover leaves the first as the main one; moved to the 12th, it
  // becomes the main one itself.
  expect(correct({ dataCobertura: '2026-02-15' }).dataCoberturaPrincipal).toBe('2026-02-13');
  expect(correct({ dataCobertura: '2026-02-12' }).dataCoberturaPrincipal).toBe('2026-02-12');
  vi.setSystemTime(new Date('2026-02-20T08:00:00'));
  // A cleared date keeps the day already stored. If it fell back to today, the cover would jump to
  // the 20th.
  expect(correct({ dataCobertura: '' })).toEqual(twice);
});
