/*
 * Shows an animal's photo large in a dialog that the caller opens and closes, using the image
 * address it already has.
 */
import { type AnimalIdentityView, formatAnimalDescriptor } from '@/patients/model/animal-identity.ts';
import { Modal } from '@/ui/index.ts';

export interface AnimalPhotoPreviewProps {
  animal: AnimalIdentityView;
  imageUrl: string;
  open: boolean;
  onClose: () => void;
}

export function AnimalPhotoPreview({ animal, imageUrl, open, onClose }: AnimalPhotoPreviewProps) {
  const { nome, registro, proprietarioNome } = animal;
  // Parts that are missing drop out before the join, so an animal without a registration leaves no
  // stray " · " in the line.
  const description = [formatAnimalDescriptor(animal), registro && `Registro ${registro}`, proprietarioNome];
  return (
    <Modal
      open={open}
      size="xl"
      title={`Foto de ${nome}`}
      description={description.filter(Boolean).join(' · ')}
      onClose={onClose}
    >
      <figure className="animal-photo">
        <img src={imageUrl} alt={`Foto de ${nome}`} />
        <figcaption>{nome}</figcaption>
      </figure>
    </Modal>
  );
}
