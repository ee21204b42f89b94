/*
 * Keeps one dictionary of categories under a single key, and the products in step with it. A
 * product holds its category as text, so a rename has to rewrite the products and a deletion has
 * to make sure that none is left. Both do so in the same transaction as the change of the
 * dictionary. `change` opens a transaction of its own inside theirs, so the runner must accept
 * nested runs.
 */
import { answer, refuse } from '@/lib/refusal.ts';
import type { RecordWriters, Stores, TransactionRunner } from '@/store/types.ts';
import {
  addCategory,
  CATEGORY_DICTIONARY_KEY,
  type CategoryDictionary,
  isSameCategory,
  normalizeCategoryDictionary,
  removeCategory,
} from '../model/categories.ts';

interface Dependencies {
  stores: Pick<Stores, 'products' | 'catalogsKV'>;
  records: Pick<RecordWriters, 'products'>;
  transaction: TransactionRunner;
}

/** The categories that forms offer. Each change reads them anew: another window may have changed them. */
export class ProductCategories {
  private readonly deps: Dependencies;

  constructor(deps: Dependencies) {
    this.deps = deps;
  }

  async read(): Promise<CategoryDictionary> {
    return normalizeCategoryDictionary(await this.deps.stores.catalogsKV.get(CATEGORY_DICTIONARY_KEY));
  }

  create(name: string) {
    return answer(async () => {
      // A name of spaces only trims to an empty string and ends in the refusal, so `created` is
      // never blank.
      const created = name.trim() || refuse('Não foi possível criar a categoria informada.');
      await this.change((dictionary) => addCategory(dictionary, created));
      return { name: created };
    });
  }

  /** Takes the products along. */
  rename(from: string, to: string) {
    return answer(async () => {
      const name = to.trim() || refuse('Não foi possível salvar a alteração da categoria.');
      // Names that count as the same write nothing, and the caller gets the old spelling back, not
      // the typed one.
      if (isSameCategory(from, name)) return { name: from, isChanged: false };
      await this.deps.transaction.run(async () => {
        // Products come before the dictionary: when one of them is missing, the refusal is raised
        // before the dictionary is touched.
        for (const { id } of await this.listProductsOf(from)) {
          await this.deps.records.products.change(id, (stored) => {
            if (!stored) refuse('Produto não encontrado.');
            return { ...stored, category: name, updatedAt: new Date().toISOString() };
          });
        }
        await this.change((dictionary) => addCategory(removeCategory(dictionary, from), name));
      });
      return { name, isChanged: true };
    });
  }

  delete(name: string) {
    return answer(async () => {
      await this.deps.transaction.run(async () => {
        // Check and removal share a transaction, so that no product takes the category between the
        // two.
        if ((await this.listProductsOf(name)).length > 0) {
          refuse(
            'Não foi possível excluir a categoria. Categorias vinculadas a produtos existentes devem ser renomeadas ou migradas antes da exclusão.',
          );
        }
        await this.change((dictionary) => removeCategory(dictionary, name));
      });
      return { name };
    });
  }

  private async listProductsOf(category: string) {
    const products = await this.deps.stores.products.list();
    // Deleted products neither block a deletion nor follow a rename.
    return products.filter((product) => !product.deletedAt && isSameCategory(product.category, category));
  }

  private change(change: (dictionary: CategoryDictionary) => CategoryDictionary): Promise<void> {
    const { transaction, stores } = this.deps;
    return transaction.run(async () => {
      const updatedAt = new Date().toISOString();
      // `read` runs inside the transaction, so the change builds on the dictionary as stored now.
      // `updatedAt` comes last to replace an older stamp.
      await stores.catalogsKV.put(CATEGORY_DICTIONARY_KEY, { ...change(await this.read()), updatedAt });
    });
  }
}
