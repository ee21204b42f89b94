/*
 * Shows one file of a visit with its size, the state of its upload and an editable description.
 * The row keeps no state of its own: changes go straight to the `attachments` it shares with the
 * dialog, and opening the file is left to `onView`. A read-only visit still shows the row and lets
 * the file be opened, but without the actions.
 */
import { useRef } from 'react';
import { TextField } from '@/app/fields/text-field.tsx';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import {
  ATTACHMENT_PICKER_TYPES,
  attachmentName,
  attachmentOpenLabel,
  describeUpload,
  needsReattach,
} from '@/encounters/workspace/model/attachment-files.ts';
import { Badge, Button, HiddenFileInput } from '@/ui/index.ts';
import { AttachmentThumbnail } from './attachment-thumbnail.tsx';
import type { Attachments } from './use-attachments.ts';

interface AttachmentRowProps {
  file: EncounterAttachment;
  attachments: Attachments;
  /**
   * Called from the thumbnail and from the name, also for a file whose contents are lost; the
   * dialog decides what happens then.
   */
  onView: () => void;
}

export function AttachmentRow({ file, attachments, onView }: AttachmentRowProps) {
  // The two limits differ: `isReadOnly` takes the actions away altogether, while without
  // `canRemove` the button for removing stays visible but disabled. `attach` gets this row's file
  // as its second argument here, which tells reattaching from adding a new one.
  const { isReadOnly, canRemove, attach, describe, remove } = attachments;
  // Stays null unless the upload has failed for good, as only then is the hidden input rendered;
  // hence the `?.` where it is clicked.
  const picker = useRef<HTMLInputElement>(null);
  const { label, tone, message } = describeUpload(file);
  const isLost = needsReattach(file);
  const name = attachmentName(file);
  return (
    <article className="attachment">
      <AttachmentThumbnail file={file} onOpen={onView} />
      <div>
        <button
          type="button"
          className="attachment__name"
          title={attachmentOpenLabel(file)}
          aria-label={attachmentOpenLabel(file)}
          onClick={onView}
        >
          {name}
        </button>
        <p>
          {(file.size / 1024).toFixed(1)} KB{' '}
          <Badge size="sm" tone={tone}>
            {label}
          </Badge>{' '}
          {isLost && 'Arquivo local não disponível'}
        </p>
        <p className="muted">{message}</p>
        <TextField
          aria-label={`Descrição de ${name}`}
          placeholder="Descrição"
          value={file.description}
          readOnly={isReadOnly}
          onChange={(description) => describe(file, description)}
        />
        {!isReadOnly && (
          <div className="attachment__actions">
            {file.uploadStatus === 'failed_permanent' && (
              <>
                <Button size="sm" onClick={() => picker.current?.click()}>
                  Reanexar arquivo
                </Button>
                <HiddenFileInput
                  triggerRef={picker}
                  accept={ATTACHMENT_PICKER_TYPES}
                  onChange={(chosen) => attach(chosen, file)}
                />
              </>
            )}
            <Button
              size="sm"
              tone="danger"
              disabled={!canRemove}
              title="Remover"
              onClick={() => remove(file)}
            >
              Remover
            </Button>
          </div>
        )}
      </div>
    </article>
  );
}
