/*
 * Builds breeding records for the female animals of farm households, one for each mare and season,
 * counted back from `today`. A blank record goes through the clinical model's own form functions
 * in the order cover, exam, foaling, so each step extends what the one before returned. Afterwards
 * the ids and timestamps are replaced by values from the seeded source and the cover date. The
 * random source is shared with the caller, so a draw added or moved here changes what later draws
 * give for the same seed.
 */
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import {
  buildFicha,
  createCoverForm,
  createExamForm,
  createFichaForm,
  createFoalingForm,
  withCover,
  withExam,
  withFoaling,
} from '@/clinical/model/reproduction-forms.ts';
import { toLocalDateString } from '@/lib/dates.ts';
import type { Household } from './clients.ts';
import type { SeededRandom } from './random.ts';

const DAY = 86_400_000;
const GESTATION = 340;

/** The seasons of the farms' mares: covered in spring, foaled eleven months later. */
export function createSeasons(
  random: SeededRandom,
  households: readonly Household[],
  { years, today }: { years: number; today: Date },
): ReproductionFicha[] {
  const mares = households
    .filter(({ isFarm }) => isFarm)
    .flatMap(({ client, animals }) =>
      animals.filter(({ sex }) => sex === 'femea').map((animal) => ({ client, animal })),
    );
  return mares.flatMap(({ client, animal }) =>
    Array.from({ length: Math.ceil(years) }, (_, season) => {
      // Season 0 lies 20 to 330 days back, season 1 lies 385 to 695, so a mare's covers never
      // share a range. As 330 is less than `GESTATION`, the newest season has no foaling yet.
      const covered = new Date(today.getTime() - (season * 365 + random.between(20, 330)) * DAY);
      const year = covered.getFullYear();
      const typed = {
        ...createFichaForm(),
        animalId: animal.id,
        animalNome: animal.name,
        proprietarioId: client.id,
        proprietarioNome: client.name,
        temporada: `${year}/${year + 1}`,
        garanhaoNome: random.pick(['Jasmim do Vale', 'Trovão da Serra', 'Imperador']),
      };
      const ficha = followMare(random, buildFicha(typed, random.id('repro')), covered, today);
      return datedLike(ficha, covered, random);
    }),
  );
}

function followMare(
  random: SeededRandom,
  ficha: ReproductionFicha,
  covered: Date,
  today: Date,
): ReproductionFicha {
  // Counts days from the cover: 0 is the insemination, 1 the ovulation, 15 the exam and 340 the
  // foaling.
  const day = (after: number) => toLocalDateString(new Date(covered.getTime() + after * DAY));
  const inseminated = withCover(ficha, {
    ...createCoverForm(),
    tipoCobertura: 'ia_resfriado',
    dataCobertura: day(0),
    ovulacaoConfirmada: true,
    dataOvulacaoConfirmada: day(1),
    motilidade: '70',
  });
  const presencaEmbriao = random.chance(0.75);
  const examined = withExam(inseminated, { ...createExamForm(), dataExame: day(15), presencaEmbriao });
  // An exam without an embryo ends the season here. The same 340 days decide whether there is a
  // foaling and date it, so the two must change together.
  const hasFoaled = presencaEmbriao && covered.getTime() + GESTATION * DAY < today.getTime();
  return hasFoaled
    ? withFoaling(examined, { ...createFoalingForm(), dataHoraParto: `${day(GESTATION)}T04:30` })
    : examined;
}

/** The same clinic again from the same seed: neither the clock nor chance of their own may show. */
function datedLike(ficha: ReproductionFicha, covered: Date, random: SeededRandom): ReproductionFicha {
  const time = covered.toISOString();
  const dated = { ...ficha, dataInicio: time, createdAt: time, updatedAt: time, syncStatus: 'synced' };
  const entry = <Entry extends { id: string; createdAt: string }>(each: Entry): Entry => ({
    ...each,
    id: random.id('entry'),
    createdAt: time,
  });
  // Without a foaling, `parto` keeps its empty value and draws no ids. With one, the foal gets an
  // id, but no animal is added here.
  return {
    ...dated,
    coberturas: ficha.coberturas.map(entry),
    exames: ficha.exames.map(entry),
    parto: ficha.parto && { ...entry(ficha.parto), potroId: random.id('animal') },
  };
}
