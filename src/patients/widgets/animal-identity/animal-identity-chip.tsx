/*
 * Puts an animal's name in a chip behind its smallest avatar, whose photo can be opened from
 * there.
 */
import type { AnimalIdentityView } from '@/patients/model/animal-identity.ts';
import { Chip } from '@/ui/index.ts';
import { AnimalAvatar } from './animal-avatar.tsx';

export function AnimalIdentityChip({ animal }: { animal: AnimalIdentityView }) {
  return (
    <Chip>
      <AnimalAvatar animal={animal} size="2xs" preview />
      {animal.nome}
    </Chip>
  );
}
