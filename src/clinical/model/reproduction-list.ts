import { todayLocalDate } from '@/lib/dates.ts';
import { searchedBy } from '@/lib/search-text.ts';
import { isOneOf } from '@/lib/values.ts';
import { gestationDays, type ReproductionFicha, type ReproductionFichaStatus } from './reproduction.ts';
import { IN_FOAL, NOT_IN_FOAL, SHORTEST_GESTATION_DAYS } from './reproduction-forms.ts';

const FOALING_SOON_DAYS = 30;

export interface ReproductionFilters {
  search: string;
  status: ReproductionFichaStatus | '';
}

const findsFicha = searchedBy((ficha: ReproductionFicha) => [
  ficha.animalNome,
  ficha.proprietarioNome,
  ficha.garanhaoNome,
  ficha.temporada,
]);

export function filterFichas(
  fichas: readonly ReproductionFicha[],
  { search, status }: ReproductionFilters,
): ReproductionFicha[] {
  const isFound = findsFicha(search);
  return fichas.filter((ficha) => (status === '' || ficha.status === status) && isFound(ficha));
}

export function summarizeFichas(fichas: readonly ReproductionFicha[]) {
  const count = (...statuses: readonly string[]) =>
    fichas.filter(({ status }) => statuses.includes(status)).length;
  const today = todayLocalDate();
  return {
    total: fichas.length,
    pregnant: count('gestante', 'gestante_gemelar'),
    foalingSoon: fichas.filter((ficha) => isFoalingSoon(ficha, today)).length,
    empty: count('vazia', 'anestro'),
  };
}

/** From today on, by calendar days: a mare due today is the most urgent one. */
function isFoalingSoon(ficha: ReproductionFicha, today: string): boolean {
  const { status, parto, dataPrevistaParto } = ficha;
  const hasFoaled = parto !== null && daysCarried(ficha) >= 0;
  if (hasFoaled || !dataPrevistaParto || isOneOf(NOT_IN_FOAL, status)) return false;
  const days = gestationDays(today, expectedFoalingDay({ dataPrevistaParto }));
  return days >= 0 && days <= FOALING_SOON_DAYS;
}

/**
 * Whether her birth can be entered. Never scanned, or with a problem noted meanwhile, a mare that was covered eleven
 * months ago had no button for it.
 */
export function mayFoal(ficha: ReproductionFicha): boolean {
  if (isOneOf(IN_FOAL, ficha.status)) return true;
  return !isOneOf(NOT_IN_FOAL, ficha.status) && daysCarried(ficha) >= SHORTEST_GESTATION_DAYS;
}

/** Its calendar date; read as an instant, midnight UTC would be the day before. */
export function expectedFoalingDay({
  dataPrevistaParto,
}: Pick<ReproductionFicha, 'dataPrevistaParto'>): string {
  return dataPrevistaParto.slice(0, 10);
}

/** Days since ovulation or cover, until the mare has foaled; 0 when neither is known. */
export function gestationOf(ficha: ReproductionFicha): number {
  const days = daysCarried(ficha);
  return days < 0 ? daysCarried({ ...ficha, parto: null }) : days;
}

/** Until the recorded birth, if there is one: below 0 once she was covered for the next foal. */
export function daysCarried({ dataOvulacao, dataCoberturaPrincipal, parto }: ReproductionFicha): number {
  return gestationDays(dataOvulacao || dataCoberturaPrincipal, parto?.dataHoraParto);
}
