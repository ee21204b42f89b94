/*
 * Searches the catalog as a combobox: the focus stays in the input while the arrows move a
 * highlight through the rows, and Enter or a click chooses. The text and the choice belong to the
 * caller; the highlighted place is kept here. The rows come from live records turned into options
 * and filtered by a deferred copy of the text. Enter filters once more with the current text,
 * because the rows may lag behind it.
 */
import { type KeyboardEvent, useDeferredValue, useMemo, useRef, useState } from 'react';
import { useLiveRecords } from '@/app/live-records.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { getPrimaryProductAsset } from '@/catalog/model/product-assets.ts';
import { EXAMS, PRODUCTS, SERVICES } from '@/catalog/widgets/live-catalog.ts';
import { ProductPicture } from '@/catalog/widgets/product-picture.tsx';
import { CATALOG_KIND_LABELS } from '@/clinical/model/catalog-choices.ts';
import type { EncounterItemType } from '@/encounters/domain/model/item.ts';
import {
  type CatalogOption,
  describeMedicine,
  describeSaleUnit,
  describeStockImpact,
  findCatalogOptions,
  listExamOptions,
  listProductOptions,
  listServiceOptions,
} from '@/encounters/workspace/model/catalog-options.ts';
import { formatCurrencyBRL, pluralize } from '@/lib/formats.ts';
import { InlineEmptyState, Input, joinClassNames } from '@/ui/index.ts';

/** Nobody reads on from here: another letter finds the rest. */
const MAX_SHOWN = 60;

/**
 * For a catalog with no entries at all; a search that finds nothing gets a different message.
 */
const EMPTY_CATALOG: Readonly<Record<EncounterItemType, string>> = {
  product: 'Nenhum produto cadastrado. Cadastre em Catálogo › Produtos.',
  service: 'Nenhum serviço cadastrado. Cadastre em Catálogo › Serviços.',
  exam: 'Nenhum exame cadastrado. Cadastre em Catálogo › Exames.',
};

interface CatalogSearchProps {
  type: EncounterItemType;
  search: string;
  onSearch: (search: string) => void;
  chosenId: string | undefined;
  onChoose: (option: CatalogOption) => void;
}

/** Finds something of the catalog by its name or code, with the keyboard alone if need be. */
export function CatalogSearch({ type, search, onSearch, chosenId, onChoose }: CatalogSearchProps) {
  // The row ids are built from this. `aria-activedescendant` has to spell them the same way, or a
  // screen reader cannot follow the highlight.
  const listId = `enc-item-catalog-${type}`;
  const list = useRef<HTMLDivElement>(null);
  const [active, setActive] = useState(0);
  const { options, hasFailed, reload } = useCatalogOptions(type);
  // The letter shows before thousands of products have been searched for it.
  const sought = useDeferredValue(search);
  // Undefined means the catalog is not read yet, an empty array that nothing matches. The messages
  // below depend on the difference.
  const found = useMemo(() => options && findCatalogOptions(options, sought), [options, sought]);
  const shown = found?.slice(0, MAX_SHOWN) ?? [];
  // Falls back to the first row when the list has shrunk beneath the highlight: `active` 7 with 3
  // rows gives 0.
  const place = active < shown.length ? active : 0;
  const label = CATALOG_KIND_LABELS[type];

  // Wraps at both ends: with 5 rows, a step of -1 from 0 gives (0 - 1 + 5) % 5 = 4, and a step of
  // 1 from 4 gives 10 % 5 = 0. It needs at least one row, as a remainder by zero is NaN;
  // `handleKey` sees to that.
  function move(step: number) {
    const next = (place + step + shown.length) % shown.length;
    setActive(next);
    // Relies on the listbox having the rows as its direct children, in the order of `shown`. The
    // focus never leaves the input, so the browser would not scroll to the row by itself.
    list.current?.children[next]?.scrollIntoView({ block: 'nearest' });
  }

  function handleKey(event: KeyboardEvent) {
    const { key } = event;
    // Other keys go on to the input untouched, so typing works as usual.
    if (key !== 'ArrowDown' && key !== 'ArrowUp' && key !== 'Enter') return;
    // Enter would press the dialog's button and bill what was chosen before this search.
    event.preventDefault();
    // The arrows end here even with an empty list. Their default is already prevented, which also
    // keeps the caret from jumping within the text.
    if (key !== 'Enter') {
      if (shown.length > 0) move(key === 'ArrowDown' ? 1 : -1);
      return;
    }
    // A scanner presses it with the last letter: the list may still be that of the letters before.
    const option = findCatalogOptions(options ?? [], search)[place];
    // Without a match at this place, or before the catalog is read, Enter chooses nothing.
    if (option) onChoose(option);
  }

  // A failure takes over the view only when there is nothing to search. Options read earlier stay
  // usable.
  if (hasFailed && !found) return <ReadingFailure records="o catálogo" onRetry={reload} />;
  return (
    <div className={joinClassNames('catalog-search', chosenId !== undefined && 'has-choice')}>
      <Input
        id="enc-item-search-input"
        label="Buscar item"
        type="search"
        role="combobox"
        autoComplete="off"
        autoFocus
        placeholder={`Digite nome ou código do ${label.toLowerCase()}`}
        aria-expanded
        aria-autocomplete="list"
        aria-controls={listId}
        aria-activedescendant={shown[place] && `${listId}-${shown[place].id}`}
        value={search}
        // The next item is typed over the one before, also after a click.
        isReplaced
        onChange={({ target }) => {
          onSearch(target.value);
          setActive(0);
        }}
        onKeyDown={handleKey}
      />
      <div
        ref={list}
        id={listId}
        className="catalog-search__found"
        role="listbox"
        aria-label={`Resultados de ${label}`}
      >
        {shown.map((option, at) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the keyboard chooses from the search
          <div
            key={option.id}
            id={`${listId}-${option.id}`}
            role="option"
            tabIndex={-1}
            aria-selected={option.id === chosenId}
            className={joinClassNames(at === place && 'is-active')}
            onClick={() => {
              setActive(at);
              onChoose(option);
            }}
          >
            <CatalogRow option={option} />
          </div>
        ))}
      </div>
      {found?.length === 0 && (
        <InlineEmptyState>
          {options?.length === 0 ? EMPTY_CATALOG[type] : 'Nenhum item encontrado para a busca informada.'}
        </InlineEmptyState>
      )}
      {found && found.length > MAX_SHOWN && (
        <p className="erp-desc">
          {pluralize(found.length - MAX_SHOWN, 'outro item', 'outros itens')}: continue digitando para
          encontrá-los.
        </p>
      )}
    </div>
  );
}

function CatalogRow({ option }: { option: CatalogOption }) {
  // Without a `product`, a short text stands where the picture would be. Descriptions that come
  // out empty get no line, and the unit follows the price only where there is a `saleUnit`.
  const { type, name, code, salePrice, product, saleUnit } = option;
  return (
    <>
      {product ? (
        <ProductPicture
          asset={getPrimaryProductAsset(product)}
          productName={product.name}
          size="sm"
          hasZoom={false}
        />
      ) : (
        <span className="product-picture is-small" aria-hidden="true">
          {type === 'service' ? 'SRV' : 'EX'}
        </span>
      )}
      <span className="catalog-search__what">
        <b>{name}</b>
        {[describeSaleUnit(option), describeMedicine(option), describeStockImpact(option)].map(
          (line) => line && <small key={line}>{line}</small>,
        )}
      </span>
      <span className="catalog-search__price">
        <b>
          {formatCurrencyBRL(salePrice)}
          {saleUnit && ` / ${saleUnit.saleUnit}`}
        </b>
        <small>{code}</small>
      </span>
    </>
  );
}

/**
 * Gives the options of one type, undefined until its records are read. All three lists are
 * subscribed to whatever the type is, because hooks must run in the same order on each render.
 */
function useCatalogOptions(type: EncounterItemType) {
  const products = useLiveRecords(PRODUCTS);
  const services = useLiveRecords(SERVICES);
  const exams = useLiveRecords(EXAMS);
  const lists = { product: products, service: services, exam: exams };
  // Rebuilt when the records change, not with each letter. The unchanged array also lets the
  // search's own memo hold between renders.
  const productOptions = useMemo(
    () => products.records && listProductOptions(products.records),
    [products.records],
  );
  const serviceOptions = useMemo(
    () => services.records && listServiceOptions(services.records),
    [services.records],
  );
  const examOptions = useMemo(() => exams.records && listExamOptions(exams.records), [exams.records]);
  const options = { product: productOptions, service: serviceOptions, exam: examOptions };
  // Failure and retry are those of the current type: unreadable exams do not get in the way of a
  // search for products.
  const { hasFailed, reload } = lists[type];
  return { options: options[type], hasFailed, reload };
}
