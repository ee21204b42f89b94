/*
 * Lays out the page for one product, whether it is being created, edited or viewed.
 * `ProductRecord` calls the form hook once and hands the same state to the form sections and to
 * the assets panel, so they all work on one draft. Saving runs through the form's submit handler,
 * while the buttons sit in a separate action bar linked to the form by its id. Stock movements and
 * deletion are not done here: they open dialogs through `setDialog`, which carry only the product
 * id.
 */
import { Plus } from 'lucide-react';
import { useBackButton } from '@/app/back-button.ts';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { RecordActions } from '@/app/record-actions.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { getPrimaryProductAsset } from '@/catalog/model/product-assets.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { PRODUCT_STATUS_LABELS } from '@/catalog/model/product-vocabulary.ts';
import { ProductPicture } from '@/catalog/widgets/product-picture.tsx';
import {
  Badge,
  Button,
  ErrorState,
  FormErrorSummary,
  joinClassNames,
  type MenuItem,
  Page,
  PageHeader,
  RecordDetail,
} from '@/ui/index.ts';
import { FiscalSection, PharmaceuticalSection } from './medicine-sections.tsx';
import { PosologyEditor } from './posology-editor.tsx';
import { ProductAssetsPanel } from './product-assets-panel.tsx';
import { ProductIdentity } from './product-identity.tsx';
import { listCatalogActions } from './products-worklist.tsx';
import { SaleUnitsTable } from './sale-units-table.tsx';
import { StockHealthPanel } from './stock-health-panel.tsx';
import { SupplySection } from './supply-section.tsx';
import type { CatalogScreenState } from './use-catalog-state.ts';
import { type ProductFormState, useProductForm } from './use-product-form.ts';
import './product-panels.css';
import './product-record.css';

/**
 * Set on the form and given to `RecordActions`, which is rendered outside the form element and
 * could not belong to it otherwise. Both uses have to stay the same.
 */
const FORM_ID = 'product-form';
/**
 * The keys double as the type of `mode`, so a mode added here is accepted by the page and must
 * have its wording at once. The list is no mode of this page.
 */
const MODES = { create: 'Novo', edit: 'Editar', view: 'Visualizar' } as const;

interface ProductRecordProps {
  screen: CatalogScreenState;
  mode: keyof typeof MODES;
}

/**
 * The key on the record container remounts everything inside it when another product is opened, so
 * local state in the sections does not carry over; an unsaved product uses 'new'. The form state
 * is created above that container and is not reset by the key. `noValidate` turns off the
 * browser's own checks, and errors appear in the summary instead, which view mode leaves out.
 */
export function ProductRecord({ screen, mode }: ProductRecordProps) {
  const { open } = screen;
  const product = useProductForm(screen);
  const isPhone = useIsPhone();
  // Gives the back button the same `open` state that saving uses, so leaving goes through
  // `open.back` and not around it.
  useBackButton(open.back);
  return (
    <Page className="product-page">
      {isPhone ? (
        <h1 className="sr">Produtos</h1>
      ) : (
        <PageHeader title="Produtos" actions={<HeaderActions screen={screen} />} />
      )}
      {isPhone && open.record && <ProductHead product={open.record} mode={mode} />}
      <div
        className={joinClassNames('product-record', mode === 'view' && 'is-viewed')}
        key={open.record?.id ?? 'new'}
      >
        <RecordDetail
          readOnly={mode === 'view'}
          title="Detalhe"
          description={`Modo ${MODES[mode]} produto.`}
          actions={open.record && <StatusBadge status={open.record.status} />}
        >
          <form id={FORM_ID} noValidate autoComplete="off" onSubmit={open.save}>
            {mode !== 'view' && <FormErrorSummary errors={product.errors} />}
            <ProductIdentity product={product} record={open.record} />
            <SaleUnitsTable product={product} />
            <PharmaceuticalSection product={product} />
            <FiscalSection product={product} />
            <PosologyEditor product={product} />
            <SupplySection product={product} screen={screen} />
            {mode !== 'view' && <MissingRights screen={screen} />}
          </form>
        </RecordDetail>
        <SupportingPanels screen={screen} product={product} />
      </div>
      <ProductActions screen={screen} />
    </Page>
  );
}

/** On a phone the stock stands before the form, and above it what it is the stock of. */
function ProductHead({ product, mode }: { product: Product; mode: keyof typeof MODES }) {
  // The mode and name are repeated here because the page header on a phone is reduced to a heading
  // for screen readers.
  return (
    <header className="product-head">
      <ProductPicture asset={getPrimaryProductAsset(product)} productName={product.name} size="sm" />
      <div>
        <p className="erp-desc">Detalhe · Modo {MODES[mode]} produto.</p>
        <h2>{product.name}</h2>
      </div>
    </header>
  );
}

/**
 * Shown only on wider screens. The catalog actions are keyed by their label, so two actions with
 * the same label would clash.
 */
function HeaderActions({ screen }: { screen: CatalogScreenState }) {
  return (
    <>
      <ConnectionBadge />
      {listCatalogActions(screen).map(({ label, onSelect }) => (
        <Button key={label} tone="ghost" onClick={onSelect}>
          {label}
        </Button>
      ))}
      <Button icon={<Plus className="icon" />} onClick={screen.open.create}>
        Novo produto
      </Button>
    </>
  );
}

function StatusBadge({ status }: { status: keyof typeof PRODUCT_STATUS_LABELS }) {
  return <Badge tone={status === 'ATIVO' ? 'success' : 'neutral'}>{PRODUCT_STATUS_LABELS[status]}</Badge>;
}

/**
 * Stock health needs a stored record and is missing while a product is being created. The assets
 * panel works on the form state, so it is there in every mode, with a fixed user id when nobody is
 * known.
 */
function SupportingPanels({ screen, product }: { screen: CatalogScreenState; product: ProductFormState }) {
  const { record } = screen.open;
  return (
    <aside className="erp-support">
      <div className="product-panels">
        {record && <StockHealthPanel product={record} />}
        <ProductAssetsPanel product={product} userId={screen.user?.id ?? 'unknown-user'} />
      </div>
    </aside>
  );
}

/**
 * The two rights are tested apart, so a profile lacking both sees both notices. The page renders
 * this only outside view mode, where a blocked field would otherwise go unexplained.
 */
function MissingRights({ screen: { canEditPrices, canAdjustStock } }: { screen: CatalogScreenState }) {
  return (
    <>
      {!canEditPrices && (
        <ErrorState
          tone="warning"
          title="Edição parcial por permissão"
          description="Os campos de preço e custo ficam bloqueados para este perfil. Os demais dados do produto continuam disponíveis."
        />
      )}
      {!canAdjustStock && (
        <ErrorState
          tone="warning"
          title="Ajuste de estoque bloqueado por permissão"
          description="O saldo físico fica bloqueado para este perfil. Cadastros e dados não sensíveis continuam disponíveis."
        />
      )}
    </>
  );
}

/** What a row of the table has buttons for; a phone's list has no room for them. */
function listStockActions({ canAdjustStock, setDialog }: CatalogScreenState, productId: string): MenuItem[] {
  // Built first because it belongs to both answers below.
  const ledger: MenuItem = {
    label: 'Movimentações',
    onSelect: () => setDialog({ kind: 'ledger', productId }),
  };
  // The ledger is offered without the right to adjust stock; write-off and transfer are offered
  // only with it. The table's row buttons draw the same line, so a change to one belongs in the
  // other.
  if (!canAdjustStock) return [ledger];
  return [
    ledger,
    { label: 'Baixa', onSelect: () => setDialog({ kind: 'writeOff', productId }) },
    { label: 'Transferir', onSelect: () => setDialog({ kind: 'transfer', productId }) },
  ];
}

/**
 * A product not yet stored has neither list of actions, since each entry needs a record to act on.
 * On a phone the stock actions are put before the status change; on wider screens the table rows
 * offer them.
 */
function ProductActions({ screen }: { screen: CatalogScreenState }) {
  const { open, canDelete, changeStatus, setDialog } = screen;
  const isPhone = useIsPhone();
  const { record } = open;
  // With no record this is false, which has no effect because the status entry is then not built.
  const isInactive = record?.status === 'INATIVO';
  return (
    <RecordActions
      record={open}
      formId={FORM_ID}
      backLabel="Voltar lista"
      harmless={
        record
          ? [
              ...(isPhone ? listStockActions(screen, record.id) : []),
              { label: isInactive ? 'Reativar' : 'Inativar', onSelect: () => changeStatus(record) },
            ]
          : []
      }
      destructive={
        record && canDelete
          ? [
              {
                label: 'Excluir produto',
                tone: 'danger',
                // Opens the delete dialog with the product's id; choosing the menu entry removes
                // nothing by itself.
                onSelect: () => setDialog({ kind: 'delete', productId: record.id }),
              },
            ]
          : []
      }
    />
  );
}
