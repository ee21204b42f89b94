import type { ReactNode } from 'react';
import { type AnimalMedicalSummary, summarizeVaccines } from '@/clinical/model/animal-history.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { useVaccines } from './use-animal-records.ts';

interface VaccineFigureProps {
  animal: Animal;
  show: (summary: AnimalMedicalSummary) => ReactNode;
}

/** Read for the rows in sight alone: all vaccines of ten years take longer than the list itself. */
export function VaccineFigure({ animal, show }: VaccineFigureProps) {
  const { result: vaccines } = useVaccines(animal.id);
  return vaccines && show(summarizeVaccines(vaccines, animal));
}
