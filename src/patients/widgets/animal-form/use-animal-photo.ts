import { useEffect, useState } from 'react';
import { useAppField } from '@/app/app-state.tsx';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { compressAnimalPhoto } from '@/platform/images.ts';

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
    try {
      const file = await makeFit(chosen, maxPhotoBytes);
      setChosen({ change: file, photo: describe(file) });
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      setPhotoError(message || 'Falha ao processar a imagem selecionada.');
    }
    setPhotoProcessing(false);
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

async function makeFit(chosen: File, maxBytes: number): Promise<File> {
  if (!chosen.type.startsWith('image/')) throw new Error('Selecione um arquivo de imagem válido.');
  const { file } = await compressAnimalPhoto(chosen, maxBytes);
  if (file.size <= maxBytes) return file;
  throw new Error(`Imagem muito grande mesmo após otimização (máx ${Math.round(maxBytes / 1024)} KB).`);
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
