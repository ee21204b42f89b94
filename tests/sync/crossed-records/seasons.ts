/*
 * Checks that two entries about one mare end as if they had been made one after the other. An
 * entry is a function from ficha to ficha, and that same function serves twice: the works run it
 * through the container's change, and findWrong runs it in memory on a fresh starting ficha. Both
 * results are turned into a line of text by describe and compared. The exported crossings differ
 * in what the mare has been through at the start, and each later stage adds acts to those of the
 * one before.
 */
import { normalizeReproductionFicha, type ReproductionFicha } from '@/clinical/model/reproduction.ts';
import {
  type CoverForm,
  createCoverForm,
  createExamForm,
  createFoalingForm,
  createProtocolForm,
  type ExamForm,
  type FoalingForm,
  NOT_IN_FOAL,
  withCover,
  withExam,
  withFoaling,
  withProtocol,
} from '@/clinical/model/reproduction-forms.ts';
import { isOneOf } from '@/lib/values.ts';
import { type Crossing, done } from './crossing.ts';

type Act = (ficha: ReproductionFicha) => ReproductionFicha;

/**
 * Opens an empty form and so adds a cover, whereas correctCover fills the form from one already on
 * the ficha.
 */
const cover =
  (typed: Partial<CoverForm>): Act =>
  (ficha) =>
    withCover(ficha, { ...createCoverForm(), ...typed });

/**
 * The form starts from the first cover in the list, and what is typed is laid over it. It is meant
 * for mares that have a cover: on an empty list the form gets undefined to start from.
 */
const correctCover =
  (typed: Partial<CoverForm>): Act =>
  (ficha) =>
    withCover(ficha, { ...createCoverForm(ficha.coberturas[0]), ...typed });

const scan =
  (typed: Partial<ExamForm>): Act =>
  (ficha) =>
    withExam(ficha, { ...createExamForm(), ...typed });

const correctScan =
  (typed: Partial<ExamForm>): Act =>
  (ficha) =>
    withExam(ficha, { ...createExamForm(ficha.exames[0]), ...typed });

const induce: Act = (ficha) => withProtocol(ficha, { ...createProtocolForm(), hormonio: 'hCG' });

/** What people learn of a foal in its first days. */
const writeOfFoal =
  (typed: (recorded: FoalingForm) => Partial<FoalingForm>): Act =>
  (ficha) => {
    // What is recorded so far is handed to typed, so that an act can add to a text instead of
    // replacing it. Fields that are not typed keep their recorded value.
    const recorded = createFoalingForm(ficha.parto);
    return withFoaling(ficha, { ...recorded, ...typed(recorded) });
  };

/**
 * Appends a line to what is there. Two such notes made in turn give "Placenta
 * retida\nIcterícia\n", and both have to survive the crossing.
 */
const noteTrouble = (trouble: string) =>
  writeOfFoal(({ intercorrencias }) => ({ intercorrencias: `${intercorrencias}${trouble}\n` }));

/**
 * Sets the status directly, without a form, and leaves the entries as they are.
 */
const mark =
  (status: ReproductionFicha['status']): Act =>
  (ficha) => ({ ...ficha, status });

const OVULATION = { ovulacaoConfirmada: true, dataOvulacaoConfirmada: '2026-02-03' };

const coverNextHeat = cover({ dataCobertura: '2026-03-02' });
const findOvulation = scan({ dataExame: '2026-03-04', ovulacao: true });

const OF_ANY = {
  cover: cover({ dataCobertura: '2026-02-01' }),
  coverBefore: cover({ dataCobertura: '2026-01-10' }),
  coverAgain: cover({ dataCobertura: '2026-02-02', ...OVULATION }),
  ...{ coverNextHeat, findOvulation },
  // Both entries go into a single change: the cover of 2 March first, then the scan of 4 March
  // that finds the ovulation.
  coverAndScan: (ficha: ReproductionFicha) => findOvulation(coverNextHeat(ficha)),
  findInFoal: scan({ dataExame: '2026-02-20', presencaEmbriao: true }),
  markHeat: mark('em_estro'),
  induce,
};

const OF_COVERED = {
  ...OF_ANY,
  markEmpty: mark('vazia'),
  moveCover: correctCover({ dataCobertura: '2026-01-30' }),
  confirmOvulation: correctCover(OVULATION),
};

const OF_SCANNED = {
  ...OF_COVERED,
  findTwins: correctScan({ gemelar: true }),
  findNoFoal: correctScan({ presencaEmbriao: false }),
  foal: (ficha: ReproductionFicha) =>
    withFoaling(ficha, { ...createFoalingForm(ficha.parto), dataHoraParto: '2026-03-09T04:30' }),
};

/** Whatever two people enter about a mare, she is as if one of them had known of the other's entry. */
function crossSeason(begin: readonly Act[], acts: Readonly<Record<string, Act>>): Crossing {
  // Replays the opening acts on an empty ficha. With no acts the ficha stays empty, as in
  // NEW_SEASONS. Both begin and findWrong call it, so what is expected grows from the same start
  // as what was stored.
  const start = (id: string) =>
    begin.reduce((ficha, act) => act(ficha), normalizeReproductionFicha({ id, dataInicio: '2026-01-01' }));
  return {
    begin: ({ records }, id) => records.reproductionFichas.change(id, () => start(id)),
    works: Object.fromEntries(
      Object.entries(acts).map(([name, act]) => [
        name,
        ({ container }, id) => done(container.reproductionFichas.change(id, act)),
      ]),
    ),
    async findWrong({ container }, { id, office, stable }) {
      // The expected order is office first, stable second. A name that is not among the acts
      // leaves the ficha as it was.
      const inTurn = [office, stable].reduce((ficha, work) => acts[work]?.(ficha) ?? ficha, start(id));
      const expected = describe(inTurn);
      const found = describe(normalizeReproductionFicha(await container.reproducaoKV.get(id)));
      return found === expected ? [] : [`${found} instead of ${expected}`];
    },
  };
}

const OF_FOALED = {
  ...OF_SCANNED,
  nameFoal: writeOfFoal(() => ({ potroNome: 'Nuvem' })),
  weighFoal: writeOfFoal(() => ({ pesoNascimento: '48' })),
  seeFoalDrink: writeOfFoal(() => ({ colostracao: true, placentaExpelida: true })),
  noteTrouble: noteTrouble('Placenta retida'),
  noteOtherTrouble: noteTrouble('Icterícia'),
};

/**
 * Whatever is left out of this text can differ without being reported, so a new field that must
 * survive has to be added here.
 */
function describe(ficha: ReproductionFicha): string {
  const {
    status,
    dataCoberturaPrincipal,
    dataPrevistaParto,
    coberturas,
    exames,
    protocolosHormonais,
    parto,
  } = ficha;
  // For a status in NOT_IN_FOAL the two dates are left out, so leftovers in them do not count as a
  // difference.
  const carries = isOneOf(NOT_IN_FOAL, status)
    ? ''
    : ` since ${dataCoberturaPrincipal}, due ${dataPrevistaParto}`;
  const { potroNome, pesoNascimento, colostracao, placentaExpelida, intercorrencias = '' } = parto ?? {};
  const foal = [potroNome, pesoNascimento, colostracao, placentaExpelida];
  // Lines are sorted and put into a set, so neither the order of the troubles nor a repeated line
  // matters: "a\nb\n" and "b\na\n" read the same.
  const troubles = new Set(intercorrencias.split('\n').sort());
  // Covers, scans and protocols are compared by number, which shows a lost or doubled entry but
  // not a changed one.
  const entries = `${coberturas.length} covers, ${exames.length} scans and ${protocolosHormonais.length} protocols`;
  return `${status}${carries}, with ${entries}, foal: ${[...foal, ...troubles]}`;
}

export const NEW_SEASONS = crossSeason([], OF_ANY);
export const COVERED_MARES = crossSeason([OF_ANY.cover], OF_COVERED);
/**
 * The acts of OF_SCANNED correct the first cover and the first scan, so both are entered
 * beforehand.
 */
export const MARES_IN_FOAL = crossSeason([OF_ANY.cover, OF_ANY.findInFoal], OF_SCANNED);
export const FOALED_MARES = crossSeason([OF_ANY.cover, OF_ANY.findInFoal, OF_SCANNED.foal], OF_FOALED);
