import { useRef, useState } from 'react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { encounterWorkspace } from '@/container/encounter-workspace.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import { changeFile, listFiles } from '@/encounters/workspace/model/encounter-form.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { useStepUp } from '@/identity/widgets/step-up.tsx';
import { normalizeAttachmentLimits, R2_MAX_ATTACHMENT_BYTES } from '@/sync/model/server.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';

/** The visit's files as they are typed: they are part of its form, and stored with its next save. */
export function useAttachments({ encounter, form }: OpenEncounter) {
  const { user } = useCurrentUser();
  const requireStepUp = useStepUp();
  const health = useAppField('health');
  const maxBytes = health ? normalizeAttachmentLimits(health).maxAttachmentBytes : R2_MAX_ATTACHMENT_BYTES;
  const [checking, setChecking] = useState(0);
  const canRemove = can(user, 'atendimentos.attachment.delete');

  const lastAttached = useRef(Promise.resolve());

  /** One after the other: photos of a healing wound stay in the order in which they were taken. */
  function attach(file: File, replaced?: EncounterAttachment): void {
    setChecking((count) => count + 1);
    lastAttached.current = lastAttached.current.then(() => store(file, replaced));
  }

  async function store(file: File, replaced?: EncounterAttachment): Promise<void> {
    const stored = await attempt(
      () =>
        encounterWorkspace.attachFile.execute({
          encounterId: encounter.id,
          file,
          maxBytes,
          author: user,
          replaced,
        }),
      replaced ? 'Falha ao substituir anexo local.' : 'Falha ao preparar anexo local.',
    );
    setChecking((count) => count - 1);
    if (stored) form.update(changeFile(stored.attachment.id, stored.attachment));
  }

  return {
    files: listFiles(form.form).map((file) => withInlineContent(file, encounter)),
    maxBytes,
    /** Reading a large file takes a moment. */
    isChecking: checking > 0,
    /** A finalised visit takes addenda; what was billed in a batch, or cancelled, is only read. */
    isReadOnly: encounter.status === 'batch_finalized' || encounter.status === 'cancelled',
    canRemove,
    attach,
    describe: ({ content: _inline, ...file }: EncounterAttachment, description: string) =>
      form.update(changeFile(file.id, { ...file, description })),
    async remove({ id }: EncounterAttachment) {
      if (!canRemove) showRefusal('Somente admin/master pode excluir anexos do atendimento.');
      else if (await requireStepUp('excluir anexo')) form.update(changeFile(id, null));
    },
  };
}

export type Attachments = ReturnType<typeof useAttachments>;

/** Records of early versions hold their files as text, which is too long for a form. */
function withInlineContent(file: EncounterAttachment, { attachments }: Encounter): EncounterAttachment {
  const stored = attachments.find(({ id }) => id === file.id);
  // Replaced since the last save, it isn't this text any more.
  return stored?.content && stored.localBlobKey === file.localBlobKey
    ? { ...file, content: stored.content }
    : file;
}
