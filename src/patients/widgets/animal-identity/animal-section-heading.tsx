import type { ReactNode } from 'react';
import type { AnimalIdentityView } from '@/patients/model/animal-identity.ts';
import { AnimalAvatar } from './animal-avatar.tsx';

export interface AnimalSectionHeadingProps {
  animal: AnimalIdentityView;
  /** What kind of block it heads: "Bloco clínico". */
  label: ReactNode;
  title: ReactNode;
}

/** Heads a part of the page that is about one of several animals. */
export function AnimalSectionHeading({ animal, label, title }: AnimalSectionHeadingProps) {
  return (
    <h3 className="animal-identity animal-identity--heading">
      <AnimalAvatar animal={animal} size="md" preview />
      <span>
        <small>{label}</small>
        <b>
          {title} · {animal.nome}
        </b>
      </span>
    </h3>
  );
}
