/*
 * Lets a task be tied to one catalog item and shows what giving it will cost. Without a
 * catalogItemId in the form there is a search box with matching choices; picking one writes it
 * into the task, which switches to the summary with its quantity field, and dropping the item
 * leads back to the search. The figures shown are derived at each render from the form's values
 * and the item's portions, not stored. useCatalogChoices gathers products, services and exams into
 * the list that is searched.
 */
import { useMemo, useState } from 'react';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveRecords } from '@/app/live-records.ts';
import type { RecordForm } from '@/app/record-form.ts';
import { EXAMS, PRODUCTS, SERVICES } from '@/catalog/widgets/live-catalog.ts';
import {
  CATALOG_KIND_LABELS,
  type CatalogChoice,
  findCatalogChoices,
  listCatalogChoices,
} from '@/clinical/model/catalog-choices.ts';
import { countAsSold, findOtherDose } from '@/clinical/model/dose-quantity.ts';
import { changeQuantity, NO_ITEM, pickItem, type TaskForm } from '@/clinical/model/task-form.ts';
import { formatCurrencyBRL, joinPresent } from '@/lib/formats.ts';
import { formatNumberInput, parseFormNumber } from '@/lib/money-input.ts';
import { Button, InlineEmptyState } from '@/ui/index.ts';

/**
 * One shared array for reads without a result. A literal [] would be new at each render and make
 * the memo in useCatalogChoices rebuild the list each time.
 */
const NONE: readonly never[] = [];

interface CatalogPickerProps extends CatalogSearchProps {
  /** Of the catalog; one that is no longer sold isn't there. */
  item: CatalogChoice | undefined;
}

/** The medicine or other item that a task gives and bills. */
export function CatalogPicker({ form, choices, item }: CatalogPickerProps) {
  const { type, catalogKind, catalogItemId, title, unit, unitPrice, quantity, doseText } = form.form;
  // The search text lives in CatalogSearch, so it is gone once an item is picked, and a later
  // change of item starts with an empty box.
  if (!catalogItemId) return <CatalogSearch form={form} choices={choices} />;
  // Another title changes neither what is billed nor what leaves the shelf.
  const name = item?.name ?? title;
  // The parsed quantity is used twice: for what is sold and for the other way of stating the dose.
  const typed = { type, title, doseText, unit, quantity: parseFormNumber(quantity, 1) };
  // An empty price becomes 0 here, but is not shown as such: the details leave the price out when
  // the form has none. An item missing from the catalog gives no portions.
  const sold = countAsSold({ ...typed, unitPrice: Number(unitPrice) }, item?.portions);
  const price = formatCurrencyBRL(sold.unitPrice);
  const total = formatCurrencyBRL(sold.quantity * sold.unitPrice);
  // Counted in the unit of sale, which may differ from the unit of the dose. Without a sale unit
  // the trailing space is trimmed away, so "2 " becomes "2".
  const amount = `${formatNumberInput(sold.quantity)} ${sold.saleUnit?.saleUnit ?? ''}`.trim();
  // A typed quantity of 1 shows just the price. Otherwise the sum is spelled out: 3 sold at 10
  // reads as 3 × 10 = 30, in currency format.
  const details = [
    catalogKind && CATALOG_KIND_LABELS[catalogKind],
    unit,
    unitPrice && (typed.quantity === 1 ? price : `${amount} × ${price} = ${total}`),
  ];
  const otherDose = findOtherDose(typed, item);
  // The new quantity is worked out from the task that form.update hands over, not from the values
  // read above.
  const count = (text: string) => form.update((task) => changeQuantity(task, text, item));
  return (
    <>
      <div className="catalog-item">
        <span className="erp-field__label">Medicamento / item</span>
        <b>{name}</b>
        <span>{joinPresent(details)}</span>
        <Button size="sm" tone="ghost" onClick={() => form.update(NO_ITEM)}>
          Trocar item
        </Button>
      </div>
      <TextField
        {...form.field('quantity')}
        className="c6"
        label={`Quantidade${unit && ` (${unit})`} por aplicação`}
        helper={otherDose}
        inputMode="decimal"
        onChange={count}
        // A "1" typed over the "1" that stood there is no change, but somebody wants the whole bottle billed.
        onInput={({ currentTarget }) => count(currentTarget.value)}
      />
    </>
  );
}

interface CatalogSearchProps {
  form: RecordForm<TaskForm>;
  choices: readonly CatalogChoice[];
}

function CatalogSearch({ form, choices }: CatalogSearchProps) {
  const [search, setSearch] = useState('');
  // Searched anew with each key typed.
  const found = findCatalogChoices(choices, search);
  // A choice without a price above 0 shows no amount. The empty message needs a search that isn't
  // blank, so an untouched box doesn't report that nothing was found.
  return (
    <div className="task-search">
      <TextField
        label="Medicamento / item (catálogo)"
        placeholder="buscar produto, serviço ou exame…"
        autoComplete="off"
        value={search}
        onChange={setSearch}
      />
      {found.map((choice) => (
        <Button
          key={choice.id}
          tone="ghost"
          fullWidth
          onClick={() => form.update((task) => pickItem(task, choice))}
        >
          <b>{choice.name}</b> {CATALOG_KIND_LABELS[choice.kind]}
          {choice.unitPrice > 0 && ` · ${formatCurrencyBRL(choice.unitPrice)}`}
        </Button>
      ))}
      {search.trim() !== '' && found.length === 0 && (
        <InlineEmptyState>Nenhum item encontrado no catálogo.</InlineEmptyState>
      )}
    </div>
  );
}

/**
 * A kind whose read has no result yet is simply absent from the list, so the other kinds can be
 * searched meanwhile. The list is rebuilt only when one of the three record arrays changes.
 */
export function useCatalogChoices(): readonly CatalogChoice[] {
  const products = useLiveRecords(PRODUCTS).records ?? NONE;
  const services = useLiveRecords(SERVICES).records ?? NONE;
  const exams = useLiveRecords(EXAMS).records ?? NONE;
  return useMemo(() => listCatalogChoices({ products, services, exams }), [products, services, exams]);
}
