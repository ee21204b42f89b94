/*
 * Asks what to do when the item being added is already on the visit's bill. It stores nothing
 * itself: canMergeItems settles which answers are offered, and the chosen one goes back to the
 * caller through a callback.
 */
import type { EncounterItem } from '@/encounters/domain/model/item.ts';
import { canMergeItems } from '@/encounters/workspace/model/item-form.ts';
import { ActionBar, Button, Fact, Facts, Modal } from '@/ui/index.ts';

interface DuplicateItemDialogProps {
  existing: EncounterItem;
  added: EncounterItem;
  onMerge: () => unknown;
  onSeparate: () => unknown;
  onClose: () => void;
}

/** The same was billed before. With another price or a note of its own the new line would lose them in the old one. */
export function DuplicateItemDialog(props: DuplicateItemDialogProps) {
  const { existing, added, onMerge, onSeparate, onClose } = props;
  // Steers the wording, the presence of the merge button and which button is primary, so the three
  // can't disagree. When it is false, onMerge can't be reached from here and "Lançar separado"
  // takes the primary tone; when it is true, that button steps back to secondary.
  const canMerge = canMergeItems(existing, added);
  return (
    <Modal
      open
      size="sm"
      title="Item já lançado no atendimento"
      description={
        canMerge
          ? 'Produto já lançado neste atendimento. Deseja somar a quantidade ao item existente ou lançar uma linha separada?'
          : 'Produto já lançado neste atendimento, com outro valor ou observação. Deseja lançar uma linha separada?'
      }
      onClose={onClose}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={onClose}>
            Cancelar
          </Button>
          <Button tone={canMerge ? 'secondary' : 'primary'} onClick={onSeparate}>
            Lançar separado
          </Button>
          {canMerge && (
            <Button tone="primary" onClick={onMerge}>
              Somar quantidade
            </Button>
          )}
        </ActionBar>
      }
    >
      <Facts>
        <Fact label="Item detectado">{added.catalogItemName}</Fact>
      </Facts>
    </Modal>
  );
}
