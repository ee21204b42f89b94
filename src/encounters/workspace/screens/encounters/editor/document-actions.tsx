/*
 * Gathers the secondary actions of a visit and shows the same set as a menu on a phone or as a bar
 * elsewhere.
 */
import { useIsPhone } from '@/app/window-width.ts';
import { ActionBar, Button, Menu } from '@/ui/index.ts';
import { AttachmentsButton } from '../attachments/attachments-button.tsx';
import { CancelButton } from '../closing/cancel-button.tsx';
import { PrintMenu } from '../documents/print-menu.tsx';
import { PrescriptionButton } from '../prescriptions/prescription-button.tsx';
import type { OpenEncounter } from './open-encounter.ts';

/** What can be done with a visit besides writing it on; on a phone it lies in a menu. */
export function DocumentActions({ open }: { open: OpenEncounter }) {
  const isPhone = useIsPhone();
  // Cancelling is offered only until the visit is closed, and reopening only when `open` provides
  // a function for it.
  const actions = (
    <>
      {!open.isClosed && <CancelButton open={open} />}
      <PrintMenu open={open} />
      <AttachmentsButton open={open} />
      <PrescriptionButton open={open} />
      {open.reopen && (
        <Button tone="danger" onClick={open.reopen}>
          Reabrir
        </Button>
      )}
    </>
  );
  if (isPhone) return <Menu label="Mais ações">{actions}</Menu>;
  return <ActionBar className="erp-actions--quiet">{actions}</ActionBar>;
}
