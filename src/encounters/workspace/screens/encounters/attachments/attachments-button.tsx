/*
 * A button that counts the visit's files and opens the dialog for them. The count comes from the
 * form, so it includes changes that are not saved yet.
 */
import { Paperclip } from 'lucide-react';
import { useState } from 'react';
import { listFiles } from '@/encounters/workspace/model/encounter-form.ts';
import { Button } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { AttachmentsDialog } from './attachments-dialog.tsx';

/** Opens the visit's files. */
export function AttachmentsButton({ open }: { open: OpenEncounter }) {
  // The dialog is mounted only while this is true, so its own state starts afresh at each opening.
  const [isOpen, setIsOpen] = useState(false);
  const count = listFiles(open.form.form).length;
  return (
    <>
      <Button
        icon={<Paperclip className="icon" />}
        aria-label={`Anexos${count > 0 ? ` (${count})` : ''}. Abrir anexos do atendimento`}
        onClick={() => setIsOpen(true)}
      >
        Anexos
        {count > 0 && <span className="attachments-count">{count}</span>}
      </Button>
      {isOpen && <AttachmentsDialog open={open} onClose={() => setIsOpen(false)} />}
    </>
  );
}
