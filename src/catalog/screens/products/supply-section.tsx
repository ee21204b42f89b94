/*
 * Draws the part of the product form about supplier, category, units, lot control and
 * replenishment. The inputs get value, read-only state and change handler from product.field, so
 * the form state stays with the caller and nothing is saved from here. Two local helpers, flag and
 * number, shorten the repeated checkboxes and numeric inputs. CategoryField stands apart because
 * it also reads the category dictionary and opens a dialog that writes to the same form field.
 */
import { Settings } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { SuggestingInput } from '@/app/fields/suggesting-input.tsx';
import { TextField, type TextFieldProps } from '@/app/fields/text-field.tsx';
import { UnitField } from '@/app/fields/unit-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { listCategories, normalizeCategoryDictionary } from '@/catalog/model/categories.ts';
import type { ProductForm } from '@/catalog/model/product-form.ts';
import { catalogUseCases } from '@/container/catalog.ts';
import { Button, CheckboxCard, FormGrid, FormSection, IconButton } from '@/ui/index.ts';
import { CategoriesDialog } from './categories-dialog.tsx';
import type { CatalogScreenState } from './use-catalog-state.ts';
import type { ProductFormState } from './use-product-form.ts';

/**
 * The keys are the values kept in the form; only the texts on the right are shown.
 */
const ABC_LABELS = { NAO_CLASSIFICADO: 'Não classificado', A: 'A', B: 'B', C: 'C' };
const CRITICALITY_LABELS = { baixa: 'Baixa', media: 'Média', alta: 'Alta' };

const NO_CHANGES = normalizeCategoryDictionary(null);

/**
 * Limits flag() to fields whose value can go straight to a checkbox's `checked`.
 */
type FlagName = 'allowsFraction' | 'autoReplenishmentEnabled' | 'requiresLot' | 'requiresExpirationDate';

/** By whom it is made, sold and kept, and when to buy it again. */
export function SupplySection({
  product,
  screen,
}: {
  product: ProductFormState;
  /**
   * Used only by the category field, which needs the loaded products and the right to delete.
   */
  screen: CatalogScreenState;
}) {
  const { field } = product;
  // Takes the field apart instead of spreading it, because the card expects `checked` and
  // `disabled` where the field offers `value` and `readOnly`.
  const flag = (name: FlagName, label: string, className = 'c3') => {
    const { value, readOnly, onChange } = field(name);
    return (
      <CheckboxCard className={className} checked={value} disabled={readOnly} onChange={onChange}>
        {label}
      </CheckboxCard>
    );
  };
  // The cast settles the type on one numeric field so that the spread fits TextField; at run time
  // `name` still picks its own field. `more` is spread last, so a caller can add a helper or
  // replace the class, label or input mode. inputMode only suggests a keyboard, so the value is
  // not checked or parsed here.
  const number = (name: keyof ProductForm, label: string, more: Partial<TextFieldProps> = {}) => (
    <TextField
      {...field(name as 'leadTimeDays')}
      className="c4"
      label={label}
      inputMode="decimal"
      {...more}
    />
  );
  // The input labelled "Lote" edits the product's `code`, as its helper tells; lot control itself
  // is the separate `requiresLot` checkbox. The additional EANs are edited as one text, with no
  // splitting at this point.
  return (
    <FormSection title="Dados Venda / Estoque">
      <FormGrid className="c12">
        <Button className="c3" disabled>
          Gerar dados no Web
        </Button>
        {flag('allowsFraction', 'Fracionado')}
        {flag('requiresLot', 'Controlar lote')}
        {flag('requiresExpirationDate', 'Exigir validade')}
      </FormGrid>
      <TextField {...field('manufacturer')} className="c5" label="Marca / laboratório" />
      <TextField {...field('supplierName')} className="c7" label="Fornecedor" />
      <CategoryField product={product} screen={screen} />
      <TextField
        {...field('code')}
        className="c3"
        label="Lote"
        helper="Código do produto nas vendas. O lote físico vem da nota de entrada."
      />
      <UnitField {...field('purchaseUnit')} className="c4" label="Unidade de compra" />
      <UnitField {...field('stockUnit')} className="c4" label="Unidade de estoque" />
      {number('leadTimeDays', 'Lead time de compra (dias)', {
        helper: 'Usado apenas pelo módulo Compras para sugerir reposição.',
      })}
      {number('safetyStockQuantity', 'Estoque de segurança', {
        helper: 'Quantidade adicional para absorver variação de consumo ou atraso.',
      })}
      {number('targetCoverageDays', 'Cobertura-alvo (dias)', {
        helper: 'Horizonte usado para calcular a quantidade sugerida.',
      })}
      {number('minimumPurchaseQuantity', 'Compra mínima')}
      {number('purchaseMultiple', 'Múltiplo de compra')}
      <CodeSelect {...field('abcClass')} className="c4" label="Classe ABC" labels={ABC_LABELS} />
      <CodeSelect
        {...field('clinicalCriticality')}
        className="c4"
        label="Criticidade clínica"
        labels={CRITICALITY_LABELS}
      />
      {flag('autoReplenishmentEnabled', 'Habilitar recomendação de compra', 'c4')}
      <TextField
        {...field('procurementNotes')}
        className="c8"
        label="Observações de compra/reposição"
        rows={2}
      />
      {number('alertDaysBeforeExpiry', 'Alerta antes do vencimento (dias)')}
      {number('criticalDaysBeforeExpiry', 'Crítico antes do vencimento (dias)')}
      {number('removalDaysBeforeExpiry', 'Remover do uso normal (dias)')}
      {number('minimumShelfLifeAtReceiptDays', 'Validade mínima no recebimento (dias)')}
      {number('minimumShelfLifeAtUseDays', 'Validade mínima para uso (dias)')}
      {number('maxCoverageDays', 'Cobertura máxima (dias)')}
      <TextField
        {...field('eanAliasesText')}
        className="c6"
        label="EANs adicionais / alternativos"
        rows={3}
        placeholder="Separe por vírgula, ponto e vírgula ou quebra de linha."
      />
      <TextField {...field('notes')} className="c6" label="Observações" rows={3} />
    </FormSection>
  );
}

/**
 * Suggests categories drawn from both the saved dictionary and the products on the screen. Typing
 * and choosing in the dialog end in the same onChange, so the form has one value whichever way it
 * was picked.
 */
function CategoryField({ product, screen }: { product: ProductFormState; screen: CatalogScreenState }) {
  const readDictionary = useCallback(() => catalogUseCases.categories.read(), []);
  // While nothing has been read, or when reading fails, the default takes the dictionary's place
  // and the input stays usable; a failure adds a helper text.
  const { result: dictionary = NO_CHANGES, hasFailed } = useLiveQuery(readDictionary);
  const [isManaging, setManaging] = useState(false);
  const category = product.field('category');
  const { products } = screen;
  // Recomputed only when the dictionary or the product list changes, not on each letter typed in
  // the form.
  const categories = useMemo(() => listCategories(dictionary, products), [dictionary, products]);
  // A read-only form drops the required mark, the placeholder and the button for managing
  // categories together. The dialog is mounted only while open, so its inner state starts afresh
  // at each opening.
  return (
    <div className="c5 product-category">
      <SuggestingInput
        {...category}
        id="catalog-detail-category"
        label="DCB / categoria"
        required={!category.readOnly}
        suggestions={categories}
        helper={hasFailed && 'Não foi possível carregar as categorias salvas do catálogo local.'}
        placeholder={category.readOnly ? '' : 'Selecione ou digite uma categoria'}
      />
      {!category.readOnly && (
        <IconButton
          icon={<Settings className="icon icon--20" />}
          label="Gerenciar categorias"
          onClick={() => setManaging(true)}
        />
      )}
      {isManaging && (
        <CategoriesDialog
          categories={categories}
          chosen={category.value}
          canDelete={screen.canDelete}
          onSelect={category.onChange}
          onClose={() => setManaging(false)}
        />
      )}
    </div>
  );
}
