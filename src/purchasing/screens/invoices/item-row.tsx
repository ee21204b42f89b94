/*
 * Draws one line of the invoice as a table row: what the paper says, the product it stands for,
 * its lot and expiry, its units and its cost. The row is memoised and holds no state. Its parts
 * get the item and, where something can be changed, the place by which the actions and edits find
 * the line. Linking and creating are reported upwards through `onLink` and `onCreate`, while lots
 * and units are edited in `ItemTraces` and `ItemUnits`.
 */
import { Link2, PackagePlus } from 'lucide-react';
import { memo } from 'react';
import {
  ITEM_MATCH_STATUS_LABELS,
  itemMatchStatusTone,
  type PurchaseDocumentItem,
} from '@/purchasing/model/document-item.ts';
import { isPendingItem } from '@/purchasing/model/entry-history.ts';
import { invoiceLineNumber } from '@/purchasing/model/lot-lines.ts';
import { Badge, Button, IconButton, StatusMark } from '@/ui/index.ts';
import { formatInvoiceAmount, formatInvoiceQuantity } from './entry-figures.ts';
import { ItemTraces } from './item-traces.tsx';
import { ItemUnits } from './item-units.tsx';

/** They stay the same functions: a letter typed into one line draws none of the others anew. */
export interface ItemActions {
  mayLink: boolean;
  mayCreate: boolean;
  mayConvert: boolean;
  mayExcept: boolean;
  onLink: (place: number) => void;
  onCreate: (place: number) => void;
}

interface ItemRowProps extends ItemActions {
  item: PurchaseDocumentItem;
  /**
   * Index of the item in the document's list, counted from 0. It isn't the line number printed in
   * the row.
   */
  place: number;
}

/**
 * The memo compares prop by prop, so the actions have to arrive one by one, as the table spreads
 * them. Gathered into one object made on each drawing, they would differ every time and no row
 * would be spared. An edit must likewise keep the item objects of the untouched lines.
 */
export const ItemRow = memo(function ItemRow({ item, place, ...actions }: ItemRowProps) {
  const { ean, eanTributary, purchaseUnit, packagingDescription } = item;
  // The second EAN is shown when it says something new: equal to the first, or empty, it is left
  // out.
  return (
    <tr className={isPendingItem(item) ? 'is-pending' : undefined}>
      <td>
        <div className="invoice-line__item">
          <span className="invoice-line__number">{invoiceLineNumber(item)}</span>
          <div>
            <b className="invoice-line__name">{item.description}</b>
            <p>
              {formatInvoiceQuantity(item.quantityPurchase)} {purchaseUnit} no documento · {ean || 'sem EAN'}
            </p>
            {eanTributary && eanTributary !== ean && <p>EAN tributável/base: {eanTributary}</p>}
            {packagingDescription && <p>Embalagem: {packagingDescription}</p>}
          </div>
        </div>
      </td>
      <td>
        <ItemProduct item={item} place={place} {...actions} />
      </td>
      <td>
        <ItemTraces item={item} place={place} mayLink={actions.mayLink} mayExcept={actions.mayExcept} />
      </td>
      <td>
        <ItemUnits item={item} place={place} mayConvert={actions.mayConvert} />
      </td>
      <td>
        <ItemCost item={item} />
      </td>
    </tr>
  );
});

function ItemProduct({ item, place, mayLink, mayCreate, onLink, onCreate }: ItemRowProps) {
  const { resolutionStatus, canonicalProductName, commercialAliasDescription } = item;
  // The name somebody selected goes before the suggested one, and an empty text counts as no name.
  // With neither, the row says that no product is linked.
  const name = item.selectedProductName || item.suggestionProductName;
  const tone = itemMatchStatusTone(resolutionStatus);
  const label = ITEM_MATCH_STATUS_LABELS[resolutionStatus];
  // Settled is read from the tone of the status and not from a list of statuses. Giving a status
  // another tone in the model therefore also changes its buttons here: icons for 'success', worded
  // buttons for the rest.
  const isSettled = tone === 'success';
  // What was typed for it anew would be refused, and the whole invoice reversed for one mistyped factor.
  const isMade = resolutionStatus === 'CRIADO_DO_DOCUMENTO' && item.productId !== '';
  return (
    <>
      <b className={name ? 'invoice-line__name' : 'invoice-line__name is-missing'}>
        {name || 'Produto não vinculado'}
      </b>
      {canonicalProductName && <p className="invoice-line__short">Canônico: {canonicalProductName}</p>}
      {commercialAliasDescription && <p>Alias comercial: {commercialAliasDescription}</p>}
      {isSettled ? (
        <div className="invoice-line__link">
          <StatusMark tone={tone}>{label}</StatusMark>
          <span>
            <IconButton
              icon={<Link2 className="icon" />}
              label="Vincular"
              disabled={!mayLink}
              onClick={() => onLink(place)}
            />
            <IconButton
              icon={<PackagePlus className="icon" />}
              label="Criar produto"
              disabled={!mayCreate || isMade}
              onClick={() => onCreate(place)}
            />
          </span>
        </div>
      ) : (
        <>
          <Badge tone={tone} size="sm">
            {label}
          </Badge>
          <div className="invoice-line__choices">
            <Button size="sm" disabled={!mayLink} onClick={() => onLink(place)}>
              Vincular
            </Button>
            <Button size="sm" tone="ghost" disabled={!mayCreate} onClick={() => onCreate(place)}>
              Criar produto
            </Button>
          </div>
        </>
      )}
    </>
  );
}

function ItemCost({ item }: { item: PurchaseDocumentItem }) {
  const { conversionFactorValidationStatus: validation, resolutionStatus } = item;
  // In these two statuses the product was linked by hand or created from the document, so a factor
  // still marked as pending is no longer worth a warning.
  const isDecided = resolutionStatus === 'VINCULO_MANUAL' || resolutionStatus === 'CRIADO_DO_DOCUMENTO';
  // A divergence from the catalogue warns whatever the status. VINCULO_MANUAL with
  // DIVERGENTE_DO_CADASTRO gives 'Divergência de fator', the same status with PENDENTE_CONFIRMACAO
  // gives false, and false draws no paragraph.
  const wrong =
    validation === 'DIVERGENTE_DO_CADASTRO'
      ? 'Divergência de fator'
      : validation === 'PENDENTE_CONFIRMACAO' && !isDecided && 'Fator pendente de confirmação';
  return (
    <>
      <div className="invoice-line__cost">
        <span className="invoice-line__stock">
          Estoque: {formatInvoiceQuantity(item.quantityStock)} {item.stockUnit}
        </span>
        <b>{formatInvoiceAmount(item.realUnitCost)}</b>
      </div>
      {wrong && (
        <p className="invoice-line__warning tone-warning">
          {wrong} — use "Confirmar vínculo" para resolver. {item.conversionFactorNotes}
        </p>
      )}
      {item.identificationNotes && <p>{item.identificationNotes}</p>}
    </>
  );
}
