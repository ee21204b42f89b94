/*
 * Shows the lines of the visit and keeps track of which dialog is open over them. The table
 * reports only ids; the panel remembers the id and looks the line up again on each render, so a
 * dialog gets the line as it is now and disappears along with it.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button, Section } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { AddItemDialog } from './add-item-dialog.tsx';
import { EditItemDialog } from './edit-item-dialog.tsx';
import { ItemsTable } from './items-table.tsx';
import { RemoveItemDialog } from './remove-item-dialog.tsx';
import './items.css';

/** What the visit bills, whoever entered it. */
export function ItemsPanel({ open }: { open: OpenEncounter }) {
  // Closing the visit takes down whichever dialog is open: the add dialog checks isClosed itself,
  // the other two depend on find().
  const { items, totals, isClosed } = open;
  const [isAdding, setIsAdding] = useState(false);
  const [editedId, setEditedId] = useState<string>();
  const [removedId, setRemovedId] = useState<string>();
  // Removed or closed by somebody else, it is no longer there to be changed.
  const find = (id: string | undefined) => (isClosed ? undefined : items.find((item) => item.id === id));
  // Both lookups can hit the same line, since "Remover item" in the edit dialog sets removedId and
  // leaves editedId as it is. Once the line has left `items`, both come back undefined and both
  // dialogs go.
  const edited = find(editedId);
  const removed = find(removedId);
  return (
    <Section
      title="Itens do Atendimento"
      actions={
        !isClosed && (
          <Button
            size="sm"
            icon={<Plus className="icon" />}
            title="Incluir item ao atendimento"
            onClick={() => setIsAdding(true)}
          >
            Incluir item
          </Button>
        )
      }
    >
      <ItemsTable
        items={items}
        animalIds={open.form.form.animalIds}
        subtotal={totals.itemsSubtotal}
        isClosed={isClosed}
        onEdit={setEditedId}
        onRemove={setRemovedId}
      />
      {isAdding && !isClosed && <AddItemDialog open={open} onClose={() => setIsAdding(false)} />}
      {edited && (
        <EditItemDialog
          key={edited.id}
          open={open}
          item={edited}
          onRemove={() => setRemovedId(edited.id)}
          onClose={() => setEditedId(undefined)}
        />
      )}
      {removed && <RemoveItemDialog item={removed} onClose={() => setRemovedId(undefined)} />}
    </Section>
  );
}
