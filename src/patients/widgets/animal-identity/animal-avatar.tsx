/*
 * Draws one animal as a round photo or, until a picture is at hand, as initials. The span's ref
 * tells when it comes into sight, which starts the search for the photo; the address found then
 * passes a check for failed loading before it is shown. With `preview`, a shown photo also gets a
 * button that opens it in a dialog.
 */
import { type MouseEvent, useRef, useState } from 'react';
import type { AnimalIdentityView } from '@/patients/model/animal-identity.ts';
import { animalInitials, resolveAnimalPhotoStatus } from '@/patients/model/animal-photo-status.ts';
import { joinClassNames } from '@/ui/index.ts';
import './animal-identity.css';
import { AnimalPhotoPreview } from './animal-photo-preview.tsx';
import { useAnimalPhotoSource } from './use-animal-photo-source.ts';
import { useWasSeen } from './use-was-seen.ts';

export type AnimalAvatarSize = '2xs' | 'xs' | 'sm' | 'md' | 'xl';

export interface AnimalAvatarProps {
  animal: AnimalIdentityView;
  size?: AnimalAvatarSize | undefined;
  className?: string | undefined;
  /** The animal's name stands beside it, so that assistive technology passes it over. */
  decorative?: boolean | undefined;
  /** A press shows the photo in full size. */
  preview?: boolean | undefined;
}

/** The animal's photo, or its initials. */
export function AnimalAvatar(props: AnimalAvatarProps) {
  const { animal, size = 'sm', className, decorative = true, preview = false } = props;
  const place = useRef<HTMLSpanElement>(null);
  const { url, status } = useAnimalPhotoSource(animal.photo, useWasSeen(place));
  // Holds the address that failed rather than a flag, so a different address is tried afresh
  // without any reset.
  const [brokenUrl, setBrokenUrl] = useState<string | null>(null);
  const [isPreviewed, setIsPreviewed] = useState(false);
  const isBroken = url !== null && url === brokenUrl;
  const shownUrl = isBroken ? null : url;
  // Gets `url !== null`, not `shownUrl`, so that a picture that was found but failed to load can
  // be told from one that was not found.
  const photoStatus = resolveAnimalPhotoStatus(animal.photo, url !== null, status, isBroken);

  function openPreview(event: MouseEvent) {
    // The row or label around it has a purpose of its own.
    event.preventDefault();
    // Stops the click from reaching handlers further up, such as one that selects the row.
    event.stopPropagation();
    setIsPreviewed(true);
  }

  return (
    <span
      ref={place}
      className={joinClassNames('erp-avatar animal-avatar', `animal-avatar--${size}`, className)}
      data-photo-status={photoStatus}
      {...(preview && shownUrl ? {} : describe(animal.nome, decorative))}
    >
      {shownUrl ? (
        <img src={shownUrl} alt="" loading="lazy" decoding="async" onError={() => setBrokenUrl(shownUrl)} />
      ) : (
        animalInitials(animal.nome)
      )}
      {preview && shownUrl && (
        <>
          <button
            type="button"
            aria-label={`Abrir foto de ${animal.nome} em tamanho real`}
            onClick={openPreview}
          />
          <AnimalPhotoPreview
            animal={animal}
            imageUrl={shownUrl}
            open={isPreviewed}
            onClose={() => setIsPreviewed(false)}
          />
        </>
      )}
    </span>
  );
}

/**
 * Left out while the preview button is there, because `aria-hidden` on the span would hide that
 * button too.
 */
function describe(name: string, isDecorative: boolean) {
  return isDecorative ? { 'aria-hidden': true } : { role: 'img', 'aria-label': `Foto de ${name}` };
}
