/*
 * Proves that a corrected mistake leaves no trace in a mare's season. Each season is a list of
 * entries, and every entry carries its right act and a set of wrong ones. `tell` plays a season
 * day by day, optionally with one mistake that is put right after a later entry, and returns the
 * facts to compare. The outcome must equal that of the season told without mistakes.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addDays } from '@/lib/dates.ts';
import { pickFields } from '@/lib/values.ts';
import type { ReproductionFicha, ReproductionFichaStatus } from './reproduction.ts';
import {
  buildFicha,
  type CoverForm,
  createCoverForm,
  createExamForm,
  createFichaForm,
  createFoalingForm,
  type ExamForm,
  withCover,
  withExam,
  withFoaling,
} from './reproduction-forms.ts';
import { gestationOf, summarizeFichas } from './reproduction-list.ts';

/** With the id of a recorded entry it corrects that one. */
type Act = (ficha: ReproductionFicha, id?: string) => ReproductionFicha;

interface Entry {
  /** Since the first cover. */
  day: number;
  /**
   * Serves both as the first entry and as the correction, which passes the id of the mistaken one.
   */
  right: Act;
  /**
   * Keyed by a description of the mistake, which appears in the message of a failed expectation.
   */
  wrong: Readonly<Record<string, Act>>;
}

/**
 * Day 0 is the first cover, 2025-09-10; day 341 is 2026-08-17.
 */
const dateOf = (day: number) => addDays('2025-09-10', day);
const SLIPS = [-365, -30, -7, -1, 1, 7, 30];

/** Of another year, before her cover, a foal that is found or born is refused. */
const SLIPS_OF_FOALS = SLIPS.filter((days) => days !== -365);

/**
 * For a scan on day 16, "-7 days off" enters 2025-09-19 instead of 2025-09-26.
 */
const slip = (day: number, act: (date: string, days: number) => Act, slips = SLIPS) =>
  Object.fromEntries(slips.map((days) => [`${days} days off`, act(dateOf(day + days), days)]));

function cover(day: number, ovulation?: number): Entry {
  // `changes` comes last, so a mistake overrides the right values. Without an ovulation
  // `confirmed` is false, and spreading false adds nothing.
  const typed = (changes: Partial<CoverForm>): Act => {
    const confirmed = ovulation !== undefined && confirm(dateOf(ovulation));
    const form = { ...createCoverForm(), dataCobertura: dateOf(day), ...confirmed, ...changes };
    return (ficha, id = '') => withCover(ficha, { ...form, id });
  };
  return {
    day,
    right: typed({}),
    wrong: {
      ...slip(day, (dataCobertura, days) => {
        // With another year for the cover alone, it is refused.
        const isOfYear = days === -365 && ovulation !== undefined;
        // For a cover on day 0 with ovulation on day 1, the slip of a year gives 2024-09-10 and
        // 2024-09-11. In the smaller slips the ovulation keeps its right date.
        return typed({ dataCobertura, ...(isOfYear && confirm(dateOf(ovulation + days))) });
      }),
      'ovulation of the next week': typed(confirm(dateOf(day + 7))),
      'no ovulation': typed({ ovulacaoConfirmada: false }),
    },
  };
}

function confirm(dataOvulacaoConfirmada: string): Partial<CoverForm> {
  return { ovulacaoConfirmada: true, dataOvulacaoConfirmada };
}

const FINDINGS = {
  nothing: {},
  ovulation: { ovulacao: true },
  'a foal': { resultado: 'positivo', presencaEmbriao: true },
  twins: { resultado: 'gemelar', presencaEmbriao: true, gemelar: true },
} satisfies Record<string, Partial<ExamForm>>;

function scan(day: number, found: keyof typeof FINDINGS): Entry {
  const typed = (changes: Partial<ExamForm>): Act => {
    const form = { ...createExamForm(), dataExame: dateOf(day), ...changes };
    return (ficha, id = '') => withExam(ficha, { ...form, id }, {});
  };
  const others = Object.entries(FINDINGS).filter(([name]) => name !== found);
  // Findings that name an embryo skip the slip of a year; the others go through all seven.
  const slips = 'presencaEmbriao' in FINDINGS[found] ? SLIPS_OF_FOALS : SLIPS;
  return {
    day,
    right: typed(FINDINGS[found]),
    wrong: {
      ...slip(day, (dataExame) => typed({ ...FINDINGS[found], dataExame }), slips),
      ...Object.fromEntries(others.map(([name, changes]) => [`${name} found`, typed(changes)])),
    },
  };
}

/**
 * Takes no id: the form starts from the ficha's own `parto`, so a correction overwrites the
 * foaling already there.
 */
function foal(day: number): Entry {
  const on =
    (date: string): Act =>
    (ficha) =>
      withFoaling(ficha, { ...createFoalingForm(ficha.parto), dataHoraParto: `${date}T04:30` });
  return { day, right: on(dateOf(day)), wrong: slip(day, on, SLIPS_OF_FOALS) };
}

/**
 * Has no wrong variants, but mistakes in entries before it are still corrected after it, and must
 * not undo the status it set.
 */
const mark = (day: number, status: ReproductionFichaStatus): Entry => ({
  day,
  right: (ficha) => ({ ...ficha, status }),
  wrong: {},
});

/**
 * Days count from the first cover, also for later ones: in the season scanned between covers, day
 * 362 is 341 days after the cover of day 21.
 */
const SEASONS: Readonly<Record<string, readonly Entry[]>> = {
  'that foals': [cover(0, 1), scan(16, 'a foal'), foal(341)],
  'with two covers in a heat': [cover(0), cover(2, 3), scan(16, 'twins'), scan(20, 'a foal')],
  'covered by her scans': [mark(-1, 'em_estro'), cover(0), scan(1, 'ovulation'), scan(16, 'a foal')],
  'covered again, unscanned': [cover(0), cover(21), scan(37, 'a foal')],
  'covered again, scanned': [cover(0, 1), scan(16, 'nothing'), cover(21, 22), scan(37, 'a foal'), foal(362)],
  'that loses her foal': [
    cover(0, 1),
    scan(16, 'a foal'),
    mark(40, 'vazia'),
    cover(50, 51),
    scan(66, 'a foal'),
  ],
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
});

it.each(Object.entries(SEASONS))(
  'knows a mare %s as if all had been entered rightly at first',
  (_name, season) => {
    // "That foals" gives 51 comparisons: 9 mistakes in the cover at 3 moments of correction, 9 in
    // the scan at 2, and 6 in the foaling at 1.
    const right = tell(season);
    season.forEach(({ wrong }, place) => {
      for (const [mistake, enter] of Object.entries(wrong))
        for (let later = place; later < season.length; later += 1)
          expect(
            tell(season, { place, enter, later }),
            `entry ${place}: ${mistake}, corrected after ${later}`,
          ).toEqual(right);
    });
  },
);

/** `later` is the entry after which the mistake is corrected. */
function tell(season: readonly Entry[], mistake?: { place: number; enter: Act; later: number }) {
  vi.setSystemTime(new Date(`${dateOf(-5)}T08:00`));
  let ficha = buildFicha({ ...createFichaForm(), animalId: 'lua', animalNome: 'Lua' }, 'season');
  let mistaken: string | undefined;
  season.forEach(({ day, right }, place) => {
    // The clock follows the story, so a correction is made at the date of the `later` entry, not
    // of the one it corrects.
    vi.setSystemTime(new Date(`${dateOf(day)}T08:00`));
    const known = listIds(ficha);
    ficha = (place === mistake?.place ? mistake.enter : right)(ficha);
    // Must come before the correction, which may follow within the same step. A foaling adds no id
    // to the list, so `mistaken` stays undefined, which its act ignores.
    if (place === mistake?.place) mistaken = listIds(ficha).find((id) => !known.includes(id));
    if (place === mistake?.later) ficha = season[mistake.place]?.right(ficha, mistaken) ?? ficha;
  });
  // Ids are left out; only what the season says is compared.
  return {
    ...pickFields(ficha, ['status', 'dataCoberturaPrincipal', 'dataOvulacao', 'dataPrevistaParto']),
    counted: summarizeFichas([ficha]),
    days: gestationOf(ficha),
    covers: ficha.coberturas.map((each) => pickFields(each, ['dataCobertura', 'dataOvulacaoConfirmada'])),
    scans: ficha.exames.map((each) =>
      pickFields(each, ['dataExame', 'presencaEmbriao', 'gemelar', 'ovulacao']),
    ),
    born: ficha.parto?.dataHoraParto,
  };
}

function listIds({ coberturas, exames }: ReproductionFicha): string[] {
  return [...coberturas, ...exames].map(({ id }) => id);
}
