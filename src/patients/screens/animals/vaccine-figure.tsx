import type { ReactNode } from 'react';
import { type AnimalMedicalSummary, summarizeVaccines } from '@/patients/model/animal-history.ts';
import { listVaccines } from './animal-records.ts';
import { useRecordsOfAnimal } from './use-records-of-animal.ts';

interface VaccineFigureProps {
  animalId: string;
  show: (summary: AnimalMedicalSummary) => ReactNode;
}

/** Read for the rows in sight alone: all vaccines of ten years take longer than the list itself. */
export function VaccineFigure({ animalId, show }: VaccineFigureProps) {
  const { records } = useRecordsOfAnimal(animalId, listVaccines);
  return records && show(summarizeVaccines(records));
}
