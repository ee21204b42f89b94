import { Modal, Spinner } from '@/ui/index.ts';

/**
 * Whatever was saved under it would vanish with the old data, or land among the restored. It lies over every screen: a
 * phone's back button leaves the one that restores.
 */
export function RestoreCover() {
  return (
    <Modal open title="Restaurando..." size="sm" showCloseButton={false} closeOnOutsideClick={false}>
      <p className="erp-restoring" role="status">
        <Spinner />
        Os dados deste aparelho estão sendo substituídos. Aguarde até o sistema recarregar.
      </p>
    </Modal>
  );
}
