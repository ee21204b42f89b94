/*
 * Shows the photo in the animal form, with buttons to choose and remove it and messages below. The
 * form state owns the photo, its error and the processing flag; a picked file goes to that state,
 * and the result is drawn from there.
 */
import { useRef } from 'react';
import { firstNonBlankText, isNonBlankText } from '@/lib/values.ts';
import { toAnimalIdentity } from '@/patients/model/animal-identity.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { Button, HiddenFileInput, InlineEmptyState, SurfaceCard } from '@/ui/index.ts';
import { AnimalAvatar } from '../animal-identity/animal-avatar.tsx';
import type { AnimalFormState } from './use-animal-form.ts';

export function AnimalPhotoField({ form: state }: { form: AnimalFormState }) {
  const { form, photo, photoError, photoProcessing, maxPhotoBytes } = state;
  // The visible button opens the file picker by clicking the hidden input through this ref.
  const picker = useRef<HTMLInputElement>(null);
  // The limit is given in bytes and shown in units of 1,048,576: 5,242,880 reads as "5.0 MB".
  return (
    <SurfaceCard title="Foto" description={`Tamanho máximo: ${(maxPhotoBytes / 1_048_576).toFixed(1)} MB.`}>
      <div className="animal-photo-field">
        {photo ? <ChosenPhoto photo={photo} name={form.name} /> : <p>Nenhuma foto anexada.</p>}
        {photo && (
          <Button tone="danger" disabled={photoProcessing} onClick={state.handleRemovePhoto}>
            Remover
          </Button>
        )}
        <Button loading={photoProcessing} onClick={() => picker.current?.click()}>
          {photoProcessing ? 'Processando imagem...' : 'Escolher foto'}
        </Button>
        <HiddenFileInput triggerRef={picker} accept="image/*" onChange={state.handlePhotoUpload} />
      </div>
      {photo && isLost(photo) && (
        <InlineEmptyState tone="warning">
          Imagem indisponível (perdida no envio). Reanexe a foto.
        </InlineEmptyState>
      )}
      {photoError && <InlineEmptyState tone="danger">{photoError}</InlineEmptyState>}
    </SurfaceCard>
  );
}

function ChosenPhoto({ photo, name }: { photo: AnimalPhoto; name: string }) {
  // While the name field is still blank, the file name stands in for it, and 'Animal' when that is
  // blank too.
  const animalName = firstNonBlankText(name, photo.fileName, 'Animal');
  // The size is rounded to whole units of 1024 bytes: 153,600 reads as "150 KB".
  return (
    <>
      <AnimalAvatar
        animal={toAnimalIdentity(null, { animalName, photo })}
        size="xl"
        preview
        decorative={false}
      />
      <p>
        <b>{photo.fileName}</b>
        <small>{(photo.size / 1024).toFixed(0)} KB</small>
      </p>
    </>
  );
}

/** Neither here nor on the server, nor on its way there. */
function isLost({ content, localBlobKey, storageKey, publicUrl, uploadStatus }: AnimalPhoto): boolean {
  const isOnItsWay = uploadStatus === 'pending' || uploadStatus === 'uploading';
  // One filled place out of the four is enough for the photo to count as available; blank text
  // counts as no place.
  return !isOnItsWay && ![content, localBlobKey, storageKey, publicUrl].some(isNonBlankText);
}
