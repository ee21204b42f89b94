/*
 * Renders the editable table of ways to sell one product, each with its own unit, factor, price
 * and pricing policy. Rows come from `form.saleUnits`, and each edit goes back through
 * `changeUnit` with the row's id and just the changed field, so the table keeps no copy. Markup is
 * not typed in: `markupOf` works it out from the row on each render.
 */
import { Plus, Trash2 } from 'lucide-react';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { readFactor, type SaleUnitForm } from '@/catalog/model/sale-unit-form.ts';
import { describeStockShare, stockUnitLabel } from '@/catalog/model/sale-units.ts';
import { Button, IconButton, Input, MoneyField, NumberField, Select } from '@/ui/index.ts';
import './sale-units.css';
import type { ProductFormState } from './use-product-form.ts';

const POLICIES = [
  { value: 'standard', label: 'Padrão' },
  { value: 'fractional_premium', label: 'Fracionado premium' },
];

/**
 * Shown as a tooltip on the markup, the one value in the row that offers no input.
 */
const MARKUP_HELP = 'Markup calculado automaticamente pelo custo, fator base e preço da forma de venda.';

/**
 * The action column's heading, its cells and the add button all depend on the same test for view
 * mode; changing only one of them would leave the header and rows with different numbers of cells.
 * Rows are keyed by unit id, so removing one does not shift typed text or focus to its neighbour.
 */
export function SaleUnitsTable({ product }: { product: ProductFormState }) {
  const { form, readOnly, mode, addUnit } = product;
  return (
    <section className="sale-units">
      <h3>Formas de venda do mesmo produto físico</h3>
      <p className="erp-desc">
        Cadastre frasco, mL, caixa ou comprimido como preços comerciais. Todas baixam o estoque/lote do
        produto mestre pela unidade base.
      </p>
      <table className="erp-table sale-units__table" aria-label="Formas de venda">
        <thead>
          <tr>
            <th scope="col" className="sale-units__tick">
              Padrão
            </th>
            <th scope="col">Nome comercial</th>
            <th scope="col" className="sale-units__number">
              Unidade
            </th>
            <th scope="col" className="right sale-units__number">
              Fator base
            </th>
            <th scope="col" className="right sale-units__number">
              Preço
            </th>
            <th scope="col" className="right sale-units__number">
              Markup
            </th>
            <th scope="col" className="right sale-units__number">
              Mínimo
            </th>
            <th scope="col" className="sale-units__policy">
              Política
            </th>
            {mode !== 'view' && (
              <th scope="col" className="sale-units__tick">
                <span className="sr">Ação</span>
              </th>
            )}
          </tr>
        </thead>
        <tbody>
          {form.saleUnits.map((unit) => (
            <SaleUnitRow key={unit.id} unit={unit} product={product} />
          ))}
        </tbody>
      </table>
      {mode !== 'view' && (
        <Button size="sm" icon={<Plus className="icon" />} disabled={readOnly} onClick={addUnit}>
          Adicionar forma de venda
        </Button>
      )}
    </section>
  );
}

/**
 * Two separate locks apply within a row. Name, unit, factor, default mark and removal follow
 * `readOnly`, while price, minimum and policy follow `canEditPrices`, so a user without price
 * rights can still maintain the units. The default box reacts only to being ticked: unticking it
 * does nothing, so a product cannot lose its default that way, and another row has to be ticked
 * instead. Any policy value other than `fractional_premium` is stored as `standard`. The last
 * remaining row cannot be removed, which keeps at least one way to sell.
 */
function SaleUnitRow({ unit, product }: { unit: SaleUnitForm; product: ProductFormState }) {
  const { form, mode, readOnly, canEditPrices, markupOf, changeUnit, makeDefaultUnit, removeUnit } = product;
  const { id, saleUnit } = unit;
  // The input below keeps showing `unit.conversionFactorToBase` as it was typed, while this is the
  // number read from it. It is used for the line that explains the share of stock, which a factor
  // of exactly 1 does not need because one unit sold is then one unit of stock.
  const conversionFactorToBase = readFactor(unit);
  return (
    <tr>
      <td data-label="Padrão">
        <input
          type="checkbox"
          aria-label="Padrão"
          checked={unit.isDefault}
          disabled={readOnly}
          onChange={({ target }) => target.checked && makeDefaultUnit(id)}
        />
      </td>
      <td data-label="Nome comercial" className="strong">
        <Input
          aria-label="Nome comercial"
          value={unit.displayName}
          isReplaced={unit.displayName === form.name}
          readOnly={readOnly}
          onChange={({ target }) => changeUnit(id, { displayName: target.value })}
        />
        {/* Taken for what a box holds, a factor of 12 would sell boxes as twelfths of a piece. */}
        {conversionFactorToBase !== 1 && (
          <small className="sale-units__share">
            {describeStockShare({ saleUnit, conversionFactorToBase }, stockUnitLabel(form))}
          </small>
        )}
      </td>
      <td data-label="Unidade">
        <UnitField
          aria-label="Unidade"
          value={unit.saleUnit}
          readOnly={readOnly}
          onChange={(saleUnit) => changeUnit(id, { saleUnit })}
        />
      </td>
      <td data-label="Fator base" className="right">
        <NumberField
          aria-label="Fator base"
          value={unit.conversionFactorToBase}
          readOnly={readOnly}
          onChange={(conversionFactorToBase) => changeUnit(id, { conversionFactorToBase })}
        />
      </td>
      <td data-label="Preço" className="right strong">
        <MoneyField
          aria-label="Preço"
          value={unit.price}
          readOnly={!canEditPrices}
          onChange={(price) => changeUnit(id, { price })}
        />
      </td>
      <td data-label="Markup" className="right muted">
        <span title={MARKUP_HELP}>{markupOf(unit)}</span>
      </td>
      <td data-label="Mínimo" className="right">
        <NumberField
          aria-label="Mínimo"
          value={unit.minMarkupPercent}
          readOnly={!canEditPrices}
          onChange={(minMarkupPercent) => changeUnit(id, { minMarkupPercent })}
        />
      </td>
      <td data-label="Política">
        <Select
          aria-label="Política"
          options={POLICIES}
          value={unit.pricingPolicy}
          disabled={!canEditPrices}
          onChange={({ target }) =>
            changeUnit(id, {
              pricingPolicy: target.value === 'fractional_premium' ? 'fractional_premium' : 'standard',
            })
          }
        />
      </td>
      {mode !== 'view' && (
        <td>
          <IconButton
            icon={<Trash2 className="icon" />}
            label="Remover"
            disabled={readOnly || form.saleUnits.length === 1}
            onClick={() => removeUnit(id)}
          />
        </td>
      )}
    </tr>
  );
}
