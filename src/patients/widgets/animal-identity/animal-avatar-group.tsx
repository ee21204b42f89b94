/*
 * Shows the first few animals as a row of avatars and counts the rest in a last bubble, or renders
 * nothing for an empty list. Without `preview` the whole group is hidden from assistive
 * technology; with it the group stays exposed, as its avatars may hold buttons.
 */
import type { AnimalIdentityView } from '@/patients/model/animal-identity.ts';
import { joinClassNames } from '@/ui/index.ts';
import { AnimalAvatar, type AnimalAvatarSize } from './animal-avatar.tsx';

export interface AnimalAvatarGroupProps {
  animals: readonly AnimalIdentityView[];
  /** How many are shown before the others are only counted. */
  max?: number | undefined;
  size?: AnimalAvatarSize | undefined;
  className?: string | undefined;
  preview?: boolean | undefined;
}

export function AnimalAvatarGroup(props: AnimalAvatarGroupProps) {
  const { animals, max = 3, size = 'xs', className, preview = false } = props;
  if (animals.length === 0) return null;
  // Five animals with a `max` of 3 give "+2"; two give -1, and no bubble.
  const hidden = animals.length - max;
  return (
    <span className={joinClassNames('animal-avatars', className)} aria-hidden={!preview || undefined}>
      {animals.slice(0, max).map((animal) => (
        <AnimalAvatar key={animal.animalId} animal={animal} size={size} preview={preview} />
      ))}
      {hidden > 0 && <span className={`erp-avatar animal-avatar animal-avatar--${size}`}>+{hidden}</span>}
    </span>
  );
}
