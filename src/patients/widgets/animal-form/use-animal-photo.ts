/*
 * Decides which photo an open animal form shows and turns a picked file into a pending change. The
 * form field holds 'kept', 'removed' or a new `File`; a picked file is prepared first and reaches
 * the field if that succeeds, while a failure leaves the earlier choice in place and sets the
 * error.
 */
import { useEffect, useMemo, useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import type { BoundField } from '@/app/record-form.ts';
import { animalsUseCases } from '@/container/patients.ts';
import type { AnimalForm } from '@/patients/model/animal-form.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';

/** What every clinic's server takes; most take more, and say so. */
const LEAST_MAX_PHOTO_BYTES = 2_000_000;

/** The photo of an open animal form. Nothing is stored before the animal is saved. */
export function useAnimalPhoto(
  { value: change, onChange }: BoundField<AnimalForm['photo']>,
  stored: AnimalPhoto | null = null,
) {
  const maxPhotoBytes = useAppField('health')?.maxAttachmentBytes || LEAST_MAX_PHOTO_BYTES;
  const [photoError, setPhotoError] = useState('');
  const [photoProcessing, setPhotoProcessing] = useState(false);

  // Memoized because `describe` creates an object URL: without it, each render would make another
  // one and the image address would keep changing.
  const chosen = useMemo(() => (change instanceof File ? describe(change) : null), [change]);
  const address = chosen?.content ?? '';
  // The cleanup runs when another file replaces this one and on unmount, releasing the browser's
  // hold on the old file.
  useEffect(() => () => URL.revokeObjectURL(address), [address]);

  async function handlePhotoUpload(picked: File) {
    setPhotoError('');
    setPhotoProcessing(true);
    const prepared = await animalsUseCases.prepareAnimalPhoto(picked, maxPhotoBytes);
    setPhotoProcessing(false);
    if ('error' in prepared) setPhotoError(prepared.error);
    else onChange(prepared.file);
  }

  function handleRemovePhoto() {
    setPhotoError('');
    onChange('removed');
  }

  // 'kept' shows the stored photo, a `File` its preview, and 'removed' gives null.
  return {
    photo: change === 'kept' ? stored : chosen,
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
