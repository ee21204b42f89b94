/*
 * Shows the under-construction notice in a modal; the caller holds the open state and changes it
 * in onClose.
 */
import { Modal } from '@/ui/index.ts';
import { UnderConstruction } from '../under-construction.tsx';

interface SyncCentreProps {
  open: boolean;
  onClose: () => void;
}

export function SyncCentre({ open, onClose }: SyncCentreProps) {
  return (
    <Modal open={open} title="Central de sincronização" onClose={onClose}>
      <UnderConstruction />
    </Modal>
  );
}
