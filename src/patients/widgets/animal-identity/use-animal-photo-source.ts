import { useEffect, useState } from 'react';
import { animalsUseCases } from '@/container/patients.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import type { PhotoLoadStatus } from '@/patients/model/animal-photo-status.ts';

export interface AnimalPhotoSource {
  url: string | null;
  status: PhotoLoadStatus;
}

const NO_PHOTO: AnimalPhotoSource = { url: null, status: 'idle' };

/** Where the picture can be shown from. It is looked for as soon as `isWanted`. */
export function useAnimalPhotoSource(photo: AnimalPhoto | null, isWanted = true): AnimalPhotoSource {
  const [found, setFound] = useState<{ photo: AnimalPhoto; source: AnimalPhotoSource }>();
  useEffect(() => {
    if (!photo || !isWanted) return;
    let isCurrent = true;
    animalsUseCases.animalPictures.find(photo).then((source) => {
      if (isCurrent) setFound({ photo, source });
    });
    return () => {
      isCurrent = false;
    };
  }, [photo, isWanted]);

  if (!photo) return NO_PHOTO;
  // What was found for another photo must not show, not even for a moment: it may be another animal's.
  if (found?.photo === photo) return found.source;
  const url = animalsUseCases.animalPictures.peek(photo);
  return { url, status: url ? 'ready' : 'loading' };
}
