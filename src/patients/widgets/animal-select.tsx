import { useMemo } from 'react';
import { LongSelect, type LongSelectProps } from '@/app/fields/long-select.tsx';
import { firstNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';

export interface AnimalSelectProps extends Omit<LongSelectProps, 'options' | 'unofferedLabel'> {
  /** In the order in which they are offered. */
  animals: readonly Animal[];
  /** Of a chosen animal that is not offered: one that died, or was deleted since. */
  chosenName: string;
}

/** One of the clinic's animals, with its owner: there are many called "Estrela". */
export function AnimalSelect({ animals, chosenName, ...select }: AnimalSelectProps) {
  const options = useMemo(
    () =>
      animals.map(({ id, name, clientName }) => ({
        value: id,
        label: [name, clientName].filter(Boolean).join(' — '),
      })),
    [animals],
  );
  return (
    <LongSelect
      {...select}
      options={options}
      unofferedLabel={firstNonBlankText(chosenName, 'Animal não identificado')}
    />
  );
}
