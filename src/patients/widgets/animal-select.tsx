import { useMemo } from 'react';
import { LongSelect, type LongSelectProps } from '@/app/fields/long-select.tsx';
import { joinPresent } from '@/lib/formats.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import type { Animal } from '@/patients/model/animal.ts';
import { offerAnimals } from '@/patients/model/animal-list.ts';

export interface AnimalSelectProps
  extends Omit<LongSelectProps, 'text' | 'beside' | 'find' | 'nothingFound'> {
  /** In the order in which they are offered; none until they have been read. */
  animals: readonly Animal[] | undefined;
  /** Of a chosen animal that is not offered: one that died, or was deleted since. */
  chosenName: string;
}

/** One of the clinic's animals, found by name, owner, microchip or species: there are many called "Estrela". */
export function AnimalSelect({ animals, chosenName, ...select }: AnimalSelectProps) {
  const find = useMemo(
    () => (search: string) =>
      offerAnimals(animals ?? [], search).map(({ id, name, species, clientName }) => ({
        value: id,
        name,
        detail: joinPresent([species, clientName]),
      })),
    [animals],
  );
  const chosen = animals?.find(({ id }) => id === select.value);
  return (
    <LongSelect
      {...select}
      text={select.value && firstNonBlankText(chosen?.name ?? chosenName, 'Animal não identificado')}
      beside={chosen?.clientName}
      find={find}
      nothingFound={describeNothing(animals)}
    />
  );
}

function describeNothing(animals: readonly Animal[] | undefined): string {
  if (!animals) return 'Carregando animais…';
  return animals.length > 0
    ? 'Nenhum animal encontrado.'
    : 'Nenhum animal para escolher. Cadastre em Clínico › Animais.';
}
