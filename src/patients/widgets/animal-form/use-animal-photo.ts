import { useEffect, useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import { animalsUseCases } from '@/container/index.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';

/** What every clinic's server takes; most take more, and say so. */
const LEAST_MAX_PHOTO_BYTES = 2_000_000;

interface ChosenPhoto {
  /** What to do with the stored picture; a file takes its place. */
  change: 'kept' | 'removed' | File;
  photo: AnimalPhoto | null;
}

/** The photo of an open animal form. Nothing is stored before the animal is saved. */
export function useAnimalPhoto(stored: AnimalPhoto | null) {
  const maxPhotoBytes = useAppField('health')?.maxAttachmentBytes || LEAST_MAX_PHOTO_BYTES;
  const [{ change, photo }, setChosen] = useState<ChosenPhoto>({ change: 'kept', photo: stored });
  const [photoError, setPhotoError] = useState('');
  const [photoProcessing, setPhotoProcessing] = useState(false);

  const address = photo?.content ?? '';
  useEffect(() => () => URL.revokeObjectURL(address), [address]);

  async function handlePhotoUpload(chosen: File) {
    setPhotoError('');
    setPhotoProcessing(true);
    const prepared = await animalsUseCases.prepareAnimalPhoto(chosen, maxPhotoBytes);
    setPhotoProcessing(false);
    if ('error' in prepared) setPhotoError(prepared.error);
    else setChosen({ change: prepared.file, photo: describe(prepared.file) });
  }

  function handleRemovePhoto() {
    setPhotoError('');
    setChosen({ change: 'removed', photo: null });
  }

  return {
    photo,
    photoChange: change,
    photoError,
    photoProcessing,
    maxPhotoBytes,
    handlePhotoUpload,
    handleRemovePhoto,
  };
}

function describe(file: File): AnimalPhoto {
  return {
    fileName: file.name,
    mimeType: file.type,
    size: file.size,
    content: URL.createObjectURL(file),
    updatedAt: new Date().toISOString(),
    uploadStatus: 'pending',
  };
}
