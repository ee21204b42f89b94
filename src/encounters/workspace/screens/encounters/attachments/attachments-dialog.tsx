/*
 * The dialog in which the files of a visit are added, described, viewed, removed and saved. Its
 * button and its drop zone lead to the same `attach`, and what changes goes through
 * `useAttachments`, which gets the open visit. Saving saves the visit's draft as a whole, and the
 * dialog closes only if that succeeds. A second dialog opens on top of it to view a file.
 */
import { type ReactNode, useRef, useState } from 'react';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import {
  ATTACHMENT_PICKER_TYPES,
  formatAttachmentLimit,
  needsReattach,
} from '@/encounters/workspace/model/attachment-files.ts';
import {
  Button,
  FormErrorSummary,
  HiddenFileInput,
  InlineEmptyState,
  joinClassNames,
  Modal,
  showToast,
} from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { AttachmentRow } from './attachment-row.tsx';
import { AttachmentViewer } from './attachment-viewer.tsx';
import { OfflineAvailability } from './offline-availability.tsx';
import { useAttachments } from './use-attachments.ts';
import './attachments.css';

interface AttachmentsDialogProps {
  open: OpenEncounter;
  onClose: () => void;
}

/** Exam results, pictures and reports of the visit. Closed without a save, its changes stay in the visit's form. */
export function AttachmentsDialog({ open, onClose }: AttachmentsDialogProps) {
  const attachments = useAttachments(open);
  // Nothing can be added to a read-only visit, but its files stay listed and can be viewed.
  // `isChecking` also disables the save button, so no save starts in the middle of a check.
  const { files, isReadOnly, maxBytes, isChecking, attach } = attachments;
  // One hidden input serves both the button and the drop zone, through `pick`.
  const picker = useRef<HTMLInputElement>(null);
  // The file being viewed; null while the viewer is closed.
  const [viewed, setViewed] = useState<EncounterAttachment | null>(null);
  const pick = () => picker.current?.click();

  function view(file: EncounterAttachment) {
    // The contents of such a file are gone, so the viewer would have nothing to show; the user is
    // asked to attach it again.
    if (needsReattach(file)) {
      showToast('Arquivo local não disponível. Reanexe um novo arquivo para abrir.', 'warning');
    } else setViewed(file);
  }

  async function save() {
    const saved = await open.saveDraft();
    // After a failed save the dialog stays open, and the form's errors show at its top.
    if (!saved) return;
    // `open.encounter` is still the visit from the render in which save was clicked, so this
    // compares the files before and after: `a,b` against `a,b,c` on a completed visit is an
    // addendum. A changed description leaves the ids alike and gets the ordinary message.
    const isAddendum = saved.status === 'completed' && listIds(saved) !== listIds(open.encounter);
    showToast(
      isAddendum ? 'Adendo de anexo registrado no prontuário.' : 'Anexos salvos no atendimento.',
      'success',
    );
    onClose();
  }

  return (
    <Modal
      open
      size="lg"
      title={files.length > 0 ? `Anexos (${files.length})` : 'Anexos'}
      description="Gerencie documentos clínicos do atendimento sem ocupar o fluxo principal da ficha."
      closeOnOutsideClick={false}
      onClose={onClose}
      footer={
        <>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
          <Button tone="primary" loading={open.form.saving} disabled={isChecking} onClick={save}>
            {open.form.saving ? 'Salvando...' : 'Salvar anexos'}
          </Button>
        </>
      }
    >
      <FormErrorSummary title="Os anexos não foram salvos" errors={open.form.errors} />
      <div className="attachments">
        {!isReadOnly && (
          <>
            <Button loading={isChecking} onClick={pick}>
              Anexar PDF / Foto
            </Button>
            <HiddenFileInput
              triggerRef={picker}
              accept={ATTACHMENT_PICKER_TYPES}
              multiple
              onChange={(file) => attach(file)}
            />
          </>
        )}
        <OfflineAvailability files={files} />
        {!isReadOnly && (
          <DropZone
            label={files.length > 0 ? 'Adicionar mais anexos' : 'Clique ou arraste arquivos'}
            onPick={pick}
            onDrop={(file) => attach(file)}
          >
            {files.length > 0 ? (
              `Arraste mais arquivos aqui · limite atual: ${formatAttachmentLimit(maxBytes)}`
            ) : (
              <>
                <b>Clique ou arraste arquivos aqui</b>
                máx. {formatAttachmentLimit(maxBytes)} por arquivo
              </>
            )}
          </DropZone>
        )}
        {files.map((file) => (
          <AttachmentRow key={file.id} file={file} attachments={attachments} onView={() => view(file)} />
        ))}
        {isReadOnly && files.length === 0 && (
          <InlineEmptyState>Nenhum anexo neste atendimento.</InlineEmptyState>
        )}
      </div>
      {viewed && <AttachmentViewer key={viewed.id} file={viewed} onClose={() => setViewed(null)} />}
    </Modal>
  );
}

/**
 * Joins the ids in their order, so two visits compare as equal only with the same files in the
 * same order.
 */
function listIds({ attachments }: Encounter): string {
  return attachments.map(({ id }) => id).join();
}

interface DropZoneProps {
  /**
   * Replaces the visible text for screen readers, as an `aria-label` takes precedence over the
   * button's content.
   */
  label: string;
  onPick: () => void;
  /**
   * Called once for each dropped file. The `accept` of the file input has no say here, so files of
   * any type can arrive.
   */
  onDrop: (file: File) => void;
  children: ReactNode;
}

/**
 * A button, so that the same area also opens the file picker by click or keyboard.
 */
function DropZone({ label, onPick, onDrop, children }: DropZoneProps) {
  const [isOver, setIsOver] = useState(false);
  return (
    <button
      type="button"
      className={joinClassNames('attachments-drop', isOver && 'is-over')}
      aria-label={label}
      onClick={onPick}
      onDragOver={(event) => {
        // Without this the browser doesn't allow a drop here, and `onDrop` would not be called.
        event.preventDefault();
        setIsOver(true);
      }}
      onDragLeave={() => setIsOver(false)}
      onDrop={(event) => {
        // Otherwise the browser leaves the visit and shows the file.
        event.preventDefault();
        // A drop is not followed by a `dragleave`, so the highlight has to be taken away here too.
        setIsOver(false);
        for (const file of event.dataTransfer.files) onDrop(file);
      }}
    >
      {children}
    </button>
  );
}
