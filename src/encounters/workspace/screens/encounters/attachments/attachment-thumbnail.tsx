/*
 * A button with a small preview of an attachment, which opens the file. Pictures are loaded as a
 * blob and shown through an object URL; until that is there, or if loading fails, a short word for
 * the kind of file stands in its place. Other files are not loaded at all.
 */
import { useEffect, useState } from 'react';
import { attachmentContents } from '@/container/printing.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { attachmentImageAlt, attachmentOpenLabel } from '@/encounters/workspace/model/attachment-files.ts';

interface AttachmentThumbnailProps {
  file: EncounterAttachment;
  onOpen: () => void;
}

export function AttachmentThumbnail({ file, onOpen }: AttachmentThumbnailProps) {
  const address = usePicture(file);
  const label = attachmentOpenLabel(file);
  const isPicture = file.mimeType.startsWith('image/');
  return (
    <button type="button" className="attachment__thumbnail" title={label} aria-label={label} onClick={onOpen}>
      {address ? (
        <img src={address} alt={attachmentImageAlt(file)} loading="lazy" decoding="async" />
      ) : isPicture ? (
        'Foto'
      ) : file.mimeType === 'application/pdf' ? (
        'PDF'
      ) : (
        'ARQ'
      )}
    </button>
  );
}

/** The picture's address while it shows; its memory is given back afterwards. */
function usePicture(file: EncounterAttachment) {
  // Taken apart so that the effect depends on these values and not on the object: a file that
  // differs only in its description doesn't load its picture again.
  const { id, mimeType, size, contentHash, localBlobKey, storageKey, publicUrl, content } = file;
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    if (!mimeType.startsWith('image/')) return;
    let created: string | undefined;
    let hasLeft = false;
    const source = { id, mimeType, size, contentHash, localBlobKey, storageKey, publicUrl, content };
    attachmentContents
      .loadImageAttachmentBlob(source)
      .then(({ blob }) => {
        // A blob that arrives after the cleanup must not get an address, because nothing would
        // revoke it any more.
        if (!blob || hasLeft) return;
        created = URL.createObjectURL(blob);
        setAddress(created);
      })
      // The word in its place says what kind of file it is.
      .catch(() => {});
    return () => {
      hasLeft = true;
      // The browser keeps the blob in memory as long as its address is not revoked.
      if (created) URL.revokeObjectURL(created);
      // Otherwise the image would go on pointing to the revoked address until the next picture has
      // loaded.
      setAddress(undefined);
    };
  }, [id, mimeType, size, contentHash, localBlobKey, storageKey, publicUrl, content]);
  return address;
}
