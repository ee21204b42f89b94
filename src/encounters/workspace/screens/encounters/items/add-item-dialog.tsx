/*
 * Runs the billing dialog: pick a kind, find something in the catalog, fill in its fields, add it
 * and begin again. The chosen option and the form draft belong together: choosing sets both, while
 * a change of tab or a stored item clears both. Adding checks the rights to price and discount,
 * then looks for a matching line in the visit; if there is one, the user decides between merging
 * and a separate line. Both answers end in `store`, where the writing is done.
 */
import { useState } from 'react';
import { useFormDraft } from '@/app/form-draft.ts';
import { useKeptRefusal } from '@/app/kept-refusal.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import type { EncounterItem, EncounterItemType } from '@/encounters/domain/model/item.ts';
import type { CatalogOption } from '@/encounters/workspace/model/catalog-options.ts';
import {
  buildEncounterItem,
  chooseItem,
  createItemForm,
  findDuplicateItem,
  itemFormTotal,
  validateItemForm,
} from '@/encounters/workspace/model/item-form.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import {
  ActionBar,
  Button,
  FormErrorSummary,
  InlineEmptyState,
  Modal,
  Segments,
  showToast,
} from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';
import { CatalogSearch } from './catalog-search.tsx';
import { DuplicateItemDialog } from './duplicate-item-dialog.tsx';
import { AddedItemFields } from './item-fields.tsx';
import { tellStockAlerts } from './stock-alerts.ts';
import { useItemRights } from './use-item-rights.ts';

const TABS: readonly { value: EncounterItemType; label: string }[] = [
  { value: 'product', label: 'Produtos' },
  { value: 'service', label: 'Serviços' },
  { value: 'exam', label: 'Exames' },
];

interface AddItemDialogProps {
  open: OpenEncounter;
  onClose: () => void;
}

/** Bills products, services and exams, one after the other. Show it only while it is open. */
export function AddItemDialog({ open, onClose }: AddItemDialogProps) {
  const { encounter, items } = open;
  const { mayPrice } = useItemRights();
  const [tab, setTab] = useState<EncounterItemType>('product');
  // Kept here and not in `CatalogSearch`, which is mounted anew for each tab and each added item.
  // The text outlives both.
  const [search, setSearch] = useState('');
  // While something is chosen, a click outside does not close the dialog, so a half-filled form is
  // not lost by a slip.
  const [option, setOption] = useState<CatalogOption | null>(null);
  // Part of the search's key, and the reason why the button says "Fechar" instead of "Cancelar"
  // after the first item.
  const [addedCount, setAddedCount] = useState(0);
  // Both lines while the question is open, null when there is none.
  const [duplicate, setDuplicate] = useState<{ existing: EncounterItem; added: EncounterItem } | null>(null);
  const draft = useFormDraft(createItemForm);
  const { refusal, refuse, attempt } = useKeptRefusal();
  const errors = validateItemForm(draft.form, option?.saleUnit?.saleUnit);
  const total = formatCurrencyBRL(itemFormTotal(draft.form));

  function choose(chosen: CatalogOption) {
    setOption(chosen);
    // `option` is still the previous choice here, since `setOption` takes effect with the next
    // render. `chooseItem` thus sees the new and the old one.
    draft.update((form) => chooseItem(form, chosen, option));
  }

  function beginAnew() {
    setOption(null);
    refuse('');
    draft.open(createItemForm());
  }

  function switchTo(next: EncounterItemType) {
    // Pressing the current tab again would otherwise throw away the form that is being filled in.
    if (next === tab) return;
    setTab(next);
    beginAnew();
  }

  async function add() {
    // The form's errors are not tested again here: the button is disabled while there are any.
    if (!option) return;
    const added = buildEncounterItem(option, draft.form, encounter.id);
    // A form made afresh from the option carries the price it starts with, and any difference
    // counts as a change: if it starts at 80, 75 is refused just like 90. The check stands before
    // the search for duplicates, so merging is bound by it too.
    if (!mayPrice && draft.form.unitPrice !== createItemForm(option).unitPrice) {
      return refuse('Somente admin/master pode alterar o valor do item.');
    }
    // Tested on the built item and not on the typed text, so a discount that comes to zero passes.
    if (!mayPrice && added.discountAmount > 0) {
      return refuse('Somente admin/master pode aplicar desconto em itens do atendimento.');
    }
    // With a matching line nothing is written yet: the question opens, and its answer calls
    // `merge` or `store`.
    const existing = findDuplicateItem(items, added);
    if (existing) setDuplicate({ existing, added });
    else await store(added);
  }

  /** Added to a line that somebody has removed meanwhile, it would vanish with it. */
  function merge({ existing, added }: NonNullable<typeof duplicate>) {
    // The line is looked up by id among the current items, so the merge starts from its present
    // state and not from that of the moment the question opened. If it is gone, `find` gives
    // undefined and `store` adds a line of its own.
    return store(
      added,
      items.find(({ id }) => id === existing.id),
    );
  }

  // With `existing` the two lines are merged; without it `added` becomes a new line.
  async function store(added: EncounterItem, existing?: EncounterItem) {
    const { mutateEncounterItem } = encountersUseCases;
    // The place that is chosen on the screen, also when the visit isn't saved yet.
    const { consumptionLocationId } = open.form.form;
    const stored = await attempt(
      () =>
        existing
          ? mutateEncounterItem.mergeItems({ existing, incoming: added, consumptionLocationId })
          : mutateEncounterItem.addItem({ item: added, consumptionLocationId }),
      'Não foi possível persistir o item do atendimento.',
    );
    // The question closes either way. After a failure the option and the form stay, so that the
    // item can be tried again.
    setDuplicate(null);
    if (!stored) return;
    // `total` is the sum of the form just added. After a merge it is therefore not the sum of the
    // whole line.
    if (option) showToast(`Adicionado: ${option.name} — ${total}.`, 'success');
    tellStockAlerts(stored.stockAlerts);
    beginAnew();
    // Changes the search's key, from `product-0` to `product-1` for instance, which mounts it anew
    // with its highlight on the first row.
    setAddedCount(addedCount + 1);
  }

  return (
    <Modal
      open
      size="lg"
      title="Adicionar item ao atendimento"
      description="Selecione o item do catálogo e confirme quantidade, valor e vínculo operacional."
      onClose={onClose}
      closeOnOutsideClick={!option}
      toolbar={<Segments label="Tipo de item" options={TABS} value={tab} onChange={switchTo} />}
      footer={
        <ActionBar>
          <Button tone="ghost" onClick={onClose}>
            {addedCount > 0 ? 'Fechar' : 'Cancelar'}
          </Button>
          <Button tone="primary" disabled={!option || Object.keys(errors).length > 0} onClick={add}>
            Adicionar{option && ` ${option.name}`} — {total}
          </Button>
        </ActionBar>
      }
    >
      <FormErrorSummary title="Não foi possível lançar o item" errors={{ refusal }} />
      <CatalogSearch
        // Each item added, and each tab, begins in the search again.
        key={`${tab}-${addedCount}`}
        type={tab}
        search={search}
        onSearch={setSearch}
        chosenId={option?.id}
        onChoose={choose}
      />
      {option ? (
        <AddedItemFields key={option.id} open={open} option={option} draft={draft} errors={errors} />
      ) : (
        <InlineEmptyState>Selecione um item do catálogo.</InlineEmptyState>
      )}
      {duplicate && (
        <DuplicateItemDialog
          {...duplicate}
          onMerge={() => merge(duplicate)}
          onSeparate={() => store(duplicate.added)}
          onClose={() => setDuplicate(null)}
        />
      )}
    </Modal>
  );
}
