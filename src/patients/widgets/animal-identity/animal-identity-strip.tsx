/*
 * Names the animals and their client in one line beside a group of avatars, or renders nothing
 * without animals. The avatars stop at a limit but the names don't: six animals give four avatars,
 * "+2" and six names.
 */
import type { AnimalIdentityView } from '@/patients/model/animal-identity.ts';
import { AnimalAvatarGroup } from './animal-avatar-group.tsx';

const SHOWN_AVATARS = 4;

export interface AnimalIdentityStripProps {
  animals: readonly AnimalIdentityView[];
  clientName: string;
  preview?: boolean | undefined;
}

/** Whom the work on the page is about. */
export function AnimalIdentityStrip({ animals, clientName, preview = true }: AnimalIdentityStripProps) {
  if (animals.length === 0) return null;
  return (
    <section className="animal-identity" aria-label="Identidade dos animais selecionados">
      <AnimalAvatarGroup animals={animals} max={SHOWN_AVATARS} size="sm" preview={preview} />
      <span>
        <b>{animals.map(({ nome }) => nome).join(', ')}</b>
        <small>{clientName}</small>
      </span>
    </section>
  );
}
