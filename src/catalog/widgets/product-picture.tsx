/*
 * Shows a product's main picture, or a short text in its place while there is no address to load
 * it from. The asset is recast as an animal's photo so that the same hook can find its source, and
 * the hook is also told whether the frame was seen. With zoom, the picture becomes a button that
 * opens it whole in a dialog.
 */
import { useMemo, useRef, useState } from 'react';
import type { ProductAsset } from '@/catalog/model/product-record.ts';
import type { AnimalPhoto } from '@/patients/model/animal-photo.ts';
import { useAnimalPhotoSource } from '@/patients/widgets/animal-identity/use-animal-photo-source.ts';
import { useWasSeen } from '@/patients/widgets/animal-identity/use-was-seen.ts';
import { joinClassNames, Modal } from '@/ui/index.ts';
import './product-picture.css';

export interface ProductPictureProps {
  asset: ProductAsset | null;
  productName: string;
  size?: 'sm' | 'md';
  /** A click shows the picture at its full size. */
  hasZoom?: boolean;
}

/** A product's picture, from this device or the server; "PDF" or "IMG" where there is none to show. */
export function ProductPicture({ asset, productName, size = 'md', hasZoom = true }: ProductPictureProps) {
  // Each of the three results below puts this ref on its outer span, so there is a frame to watch
  // even before a picture is found.
  const frame = useRef<HTMLSpanElement>(null);
  const wasSeen = useWasSeen(frame);
  const [isOpen, setOpen] = useState(false);
  // Only images are looked up; a PDF gives null and ends as the text "PDF". The memo keeps the
  // same object between renders while the asset stays the same.
  const photo = useMemo(() => (asset?.mimeType.startsWith('image/') ? photoOf(asset) : null), [asset]);
  const { url } = useAnimalPhotoSource(photo, wasSeen);
  const classes = joinClassNames('product-picture', size === 'sm' && 'is-small');

  if (!asset || !url) {
    const label = asset ? asset.fileNameOriginal : 'Produto sem imagem principal';
    return (
      <span ref={frame} className={classes} role="img" aria-label={label}>
        {asset?.mimeType === 'application/pdf' ? 'PDF' : 'IMG'}
      </span>
    );
  }
  // Joined by || and not ??, so an empty alternative text falls through to the product's name,
  // then to the file's.
  const description = asset.altText || productName || asset.fileNameOriginal;
  const image = <img src={url} alt={description} loading="lazy" />;
  if (!hasZoom) {
    return (
      <span ref={frame} className={classes}>
        {image}
      </span>
    );
  }
  // The dialog stands beside the button, not in it: React passes clicks up through its tree, so a
  // click to close would also reach the handler that opens.
  return (
    <span ref={frame} className={classes}>
      <button
        type="button"
        aria-label={`Abrir imagem de ${productName || description} em tamanho real`}
        onClick={() => setOpen(true)}
      >
        {image}
      </button>
      <Modal
        open={isOpen}
        size="lg"
        title={productName || description}
        description={asset.fileNameOriginal}
        onClose={() => setOpen(false)}
      >
        <img className="product-picture__whole" src={url} alt={description} />
      </Modal>
    </span>
  );
}

/** What finds the pictures of animals finds these as well. */
function photoOf(asset: ProductAsset): AnimalPhoto {
  // The two sources are added only when filled, so a missing one leaves no key behind at all.
  const { fileNameOriginal: fileName, mimeType, sizeBytes: size, updatedAt, localBlobId, remoteUrl } = asset;
  return {
    fileName,
    mimeType,
    size,
    updatedAt,
    ...(localBlobId && { localBlobKey: localBlobId }),
    ...(remoteUrl && { publicUrl: remoteUrl }),
  };
}
