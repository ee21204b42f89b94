/*
 * Shows the pictures and attachments of a product and lets the user add, remove or promote them.
 * The list belongs to the product form: `AttachFile` appends what the attach use case returns, and
 * the buttons of each entry change the list through `update`. The code takes care that a main
 * picture remains: a new one replaces the old, and removing it passes the role to the first file
 * left. Each entry also tells whether its file has reached the cloud or exists just on this
 * device.
 */
import { useRef, useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import {
  getPrimaryProductAsset,
  hasAssetRemoteUrl,
  makePrimaryAsset,
} from '@/catalog/model/product-assets.ts';
import { PRODUCT_ASSET_KIND_LABELS } from '@/catalog/model/product-file.ts';
import type { ProductAsset } from '@/catalog/model/product-record.ts';
import type { ProductAssetKind } from '@/catalog/model/product-vocabulary.ts';
import { ProductPicture } from '@/catalog/widgets/product-picture.tsx';
import { catalogUseCases } from '@/container/catalog.ts';
import { failureMessage } from '@/lib/failures.ts';
import { Button, HiddenFileInput, InlineEmptyState, StatusMark } from '@/ui/index.ts';
import type { ProductFormState } from './use-product-form.ts';

export function ProductAssetsPanel({ product, userId }: { product: ProductFormState; userId: string }) {
  // As in the other panels, 'view' hides the control for attaching, while `readOnly` disables it
  // and takes the actions off each entry.
  const { form, mode, readOnly, update } = product;
  const { assets } = form;
  // The list in the form is read-only, so a copy is passed on. Without a main picture the result
  // is empty, and the status turns to a warning.
  const primary = getPrimaryProductAsset({ assets: [...assets] });
  return (
    <section>
      <header className="product-panel__head">
        <h2>Imagem e identificação visual</h2>
      </header>
      <div className="product-files__main">
        <ProductPicture asset={primary} productName={form.name} />
        <div>
          <StatusMark tone={primary ? 'success' : 'warning'}>
            {primary ? 'Imagem principal' : 'Sem imagem principal'}
          </StatusMark>
          {primary && (
            <StatusMark tone={primary.syncStatus === 'synced' ? 'success' : 'warning'}>
              {primary.syncStatus}
            </StatusMark>
          )}
          {mode !== 'view' && <AttachFile product={product} userId={userId} />}
        </div>
      </div>
      {assets.length === 0 && <InlineEmptyState>Nenhum asset vinculado.</InlineEmptyState>}
      <ul>
        {assets.map((asset) => (
          <li key={asset.id} className="product-file">
            <ProductPicture size="sm" asset={asset} productName={form.name} />
            <AssetFacts asset={asset} />
            {!readOnly && (
              <div className="product-file__actions">
                {!asset.isPrimary && (
                  <Button
                    size="sm"
                    tone="ghost"
                    onClick={() => update((typed) => ({ assets: makePrimaryAsset(typed.assets, asset.id) }))}
                  >
                    Principal
                  </Button>
                )}
                <Button
                  size="sm"
                  tone="danger"
                  aria-label={`Remover ${asset.fileNameOriginal}`}
                  onClick={() => update((typed) => ({ assets: withoutAsset(typed.assets, asset.id) }))}
                >
                  Remover
                </Button>
              </div>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Attaches one file of the chosen kind. The visible button clicks a hidden file input through
 * `picker`, and the picked file goes to `attach`. Error and progress are local, since they do not
 * belong to the product.
 */
function AttachFile({ product, userId }: { product: ProductFormState; userId: string }) {
  const { form, readOnly, update } = product;
  const picker = useRef<HTMLInputElement>(null);
  const [kind, setKind] = useState<ProductAssetKind>('primary');
  const [error, setError] = useState('');
  const [isProcessing, setProcessing] = useState(false);

  async function attach(file: File): Promise<void> {
    // Clears the message of the last try, so that it does not stand beside a new one under way.
    setError('');
    setProcessing(true);
    try {
      // The use case gets the form as it was when the file was picked; what is typed meanwhile is
      // not part of it.
      const result = await catalogUseCases.attachProductFile.execute({ file, kind, product: form, userId });
      // A refusal comes back as a result and not as an exception, so it is handled apart from the
      // catch. The finally block still runs after this return.
      if (!result.success) return setError(result.message);
      const { asset } = result;
      // Reads the assets afresh, because the form may have changed while the file was processed.
      // Using the `form` from before the wait would undo an edit made in between.
      update(({ assets }) => {
        const attached = [...assets, asset];
        // Appended first and promoted second: the promotion works on the list that already holds
        // the new file. With A as main picture and B arriving as primary, the list [A, B] is
        // handed over with B's id. Other kinds leave the present main picture alone.
        return { assets: asset.isPrimary ? makePrimaryAsset(attached, asset.id) : attached };
      });
    } catch (failure) {
      setError(failureMessage(failure) || 'Falha ao vincular arquivo ao produto.');
    } finally {
      // Runs after success, refusal and exception alike; otherwise the button would keep loading.
      setProcessing(false);
    }
  }

  return (
    <div className="product-files__attach">
      <CodeSelect
        label="Tipo de imagem/anexo"
        labels={PRODUCT_ASSET_KIND_LABELS}
        value={kind}
        onChange={setKind}
        error={error}
      />
      <Button loading={isProcessing} disabled={readOnly} onClick={() => picker.current?.click()}>
        {isProcessing ? 'Processando...' : 'Vincular arquivo'}
      </Button>
      <HiddenFileInput
        triggerRef={picker}
        accept="image/jpeg,image/png,image/webp,application/pdf"
        onChange={attach}
      />
    </div>
  );
}

/**
 * The facts about one file: name, kind, size, rights, hash and where it is stored. Name and hash
 * are repeated as titles, so they can be read in full if the layout cuts them off. The last line
 * warns against clearing the site's data while the file has no remote address.
 */
function AssetFacts({ asset }: { asset: ProductAsset }) {
  // The size is rounded to whole KB: 1536 bytes are 1.5 and show as 2 KB, and a file under 512
  // bytes shows as 0 KB.
  const { fileNameOriginal, kind, sizeBytes, rightsStatus, sha256 } = asset;
  return (
    <div>
      <b title={fileNameOriginal}>{fileNameOriginal}</b>
      <small className="product-file__fact">
        {PRODUCT_ASSET_KIND_LABELS[kind]} · {Math.round(sizeBytes / 1024)} KB · {rightsStatus}
      </small>
      <small className="product-file__fact" title={sha256}>
        {sha256 || 'hash pendente'}
      </small>
      {hasAssetRemoteUrl(asset) ? (
        <StatusMark tone="success">Na nuvem</StatusMark>
      ) : (
        <StatusMark tone="warning">
          Só neste dispositivo — aguardando envio à nuvem (não limpe os dados do site até sincronizar)
        </StatusMark>
      )}
    </div>
  );
}

/** The first of the others takes the place of a main picture. */
function withoutAsset(assets: readonly ProductAsset[], id: string): ProductAsset[] {
  const left = assets.filter((asset) => asset.id !== id);
  // With [A, B, C] and A as main picture, removing A makes B the next one. Removing B leaves A in
  // its role, so nobody is promoted. Removing the last file leaves no first entry, and the empty
  // list is returned as it is.
  const next = left.some(({ isPrimary }) => isPrimary) ? undefined : left[0];
  return next ? makePrimaryAsset(left, next.id) : left;
}
