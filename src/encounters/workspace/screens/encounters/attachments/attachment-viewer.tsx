/*
 * Shows an attachment in a dialog by running it through the same preparation as for printing,
 * which yields a list of images. A result without images and a thrown error both become a
 * `failure`, so the dialog knows three states: preparing, failed and shown. A failure is logged as
 * well as displayed.
 */
import { useEffect, useState } from 'react';
import { attachmentPreparation } from '@/container/printing.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  attachmentImageAlt,
  attachmentName,
  describeViewerFailure,
} from '@/encounters/workspace/model/attachment-files.ts';
import { failureMessage } from '@/lib/failures.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { logger } from '@/platform/log.ts';
import type { PreparedAttachment } from '@/printing/model/prepared-attachment.ts';
import { Button, ErrorState, Modal, Spinner } from '@/ui/index.ts';

interface AttachmentViewerProps {
  file: EncounterAttachment;
  onClose: () => void;
}

const log = logger.module('encounter-form-sections');

/**
 * The two shapes share no field, so `'failure' in viewed` is enough to tell them apart.
 */
type Viewed = { images: readonly string[]; pageNumbers: readonly number[] } | { failure: string };

/** Shows a picture, or the pages of a PDF. */
export function AttachmentViewer({ file, onClose }: AttachmentViewerProps) {
  // Undefined as long as the attachment is being prepared, which is when the spinner shows.
  const [viewed, setViewed] = useState<Viewed>();
  useEffect(() => {
    let hasLeft = false;
    // On the screen a report has all its pages, whichever of them are printed.
    const { printPageNumbers, printMaxPages, ...source } = file;
    // A list of one goes in, so only the first result is read. The `catch` stands before the last
    // `then`, so that a rejection is shown and logged in the same way as a result without images.
    attachmentPreparation
      .prepareAttachmentsForPrint([source])
      .then(([prepared]) => readPrepared(prepared))
      .catch((error: unknown) => ({ failure: failureMessage(error) }))
      .then((next) => {
        // Once the dialog is closed or has got another file, a late result is neither shown nor
        // logged.
        if (hasLeft) return;
        setViewed(next);
        if (!('failure' in next)) return;
        const { id: attachmentId, fileName, mimeType } = file;
        // Only what identifies the file goes to the log, not its contents.
        const details = { attachmentId, fileName, mimeType, errorDetail: next.failure };
        log.warn('Anexo indisponível para visualização.', details);
      });
    return () => {
      hasLeft = true;
    };
  }, [file]);

  const name = attachmentName(file);
  const isPdf = file.mimeType === 'application/pdf';
  return (
    <Modal
      open
      size="xl"
      title={name}
      closeOnOutsideClick={false}
      onClose={onClose}
      footer={
        <Button tone="primary" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      {!viewed && (
        <p role="status">
          <Spinner /> Preparando anexo {name}
        </p>
      )}
      {viewed && 'failure' in viewed && (
        <ErrorState title="Anexo indisponível" description={describeViewerFailure(viewed.failure)} />
      )}
      {viewed && 'images' in viewed && (
        <div
          className="attachment-pages"
          {...(isPdf && { role: 'group', 'aria-label': `Páginas do anexo ${name}` })}
        >
          {viewed.images.map((image, at) => {
            // Without a number of its own an image is counted from its place: the first, at 0,
            // becomes page 1.
            const page = viewed.pageNumbers[at] ?? at + 1;
            return (
              <figure key={page}>
                <img src={image} alt={isPdf ? `Página ${page} do anexo ${name}` : attachmentImageAlt(file)} />
                {isPdf && <figcaption>Página {page}</figcaption>}
              </figure>
            );
          })}
        </div>
      )}
    </Modal>
  );
}

function readPrepared(prepared: PreparedAttachment | undefined): Viewed {
  // Blank entries don't count as images, so a result that has nothing else ends as a failure.
  const images = prepared?.images?.filter(isNonBlankText) ?? [];
  if (images.length > 0) return { images, pageNumbers: prepared?.renderedPageNumbers ?? [] };
  // The detailed error goes before the general one; the fixed code stands for a result that has no
  // image and names no error.
  return { failure: prepared?.errorDetail ?? prepared?.error ?? 'attachment_view_empty' };
}
