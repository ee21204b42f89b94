/*
 * Crosses edits, stock movements and the deletion of one product that starts with ten bottles.
 * Form edits go through `save`, the other works through use cases of their own. `findWrong`
 * derives the expected stock, deletion and texts from the names of the two works, by way of
 * `STOCK` and `EDITS`, and then compares the product with its batches and its sale unit. A new
 * work that moves stock therefore needs an entry in `STOCK`.
 */
import { type ProductForm, productToForm } from '@/catalog/model/product-form.ts';
import { isOneOf } from '@/lib/values.ts';
import { CATALOG_MASTER, typeInto } from '../../support/catalog-at-work.ts';
import { type Crossing, done, findLostWords, type Work } from './crossing.ts';

/**
 * Where two edits share a field, crossing them makes a conflict; edits of different fields must
 * both survive.
 */
const EDITS = {
  rename: { name: 'Flunixin 50 ml' },
  price: { salePrice: '12' },
  otherPrice: { salePrice: '15' },
  cost: { realCost: '6' },
  otherCost: { realCost: '7' },
  note: { notes: 'Na geladeira' },
  otherNote: { notes: 'Agitar antes de usar' },
  barcode: { eanAliasesText: '7891000100103' },
} satisfies Record<string, Partial<ProductForm>>;

const save =
  (changes: Partial<ProductForm>): Work =>
  async ({ container }, id) => {
    // The form is filled from the product as this device has it, so the save carries only
    // `changes` as typed by the user.
    const edited = typeInto(await container.products.getById(id), changes);
    const input = { edited, products: [], user: CATALOG_MASTER, isIdentityConfirmed: true };
    return done(container.catalogUseCases.saveProduct.execute(input));
  };

/** How many bottles each of them brings or takes, of ten. */
const STOCK: Readonly<Record<string, number>> = { bring: 5, find: 2, lose: -2 };

export const PRODUCTS: Crossing = {
  async begin(program, id) {
    await program.records.products.change(id, () =>
      program.aProduct({ id, category: 'Outros', salePrice: 10, realCost: 5 }),
    );
    // The ten bottles are counted in after the record exists. The works type absolute counts, so
    // 15 means five more and 12 means two more.
    await save({ stockQuantity: '10', stockAdjustmentReason: 'Contagem' })(program, id);
  },
  works: {
    ...Object.fromEntries(Object.entries(EDITS).map(([name, changes]) => [name, save(changes)])),
    bring: save({ stockQuantity: '15', stockAdjustmentReason: 'Chegaram mais cinco' }),
    find: save({
      ...{ stockQuantity: '12', stockAdjustmentReason: 'Contagem', stockAdjustmentBatchNumber: 'L1' },
    }),
    // Moves 4 between two places. The sum stays the same, which is why `STOCK` has no entry for
    // it.
    load: ({ container }, productId) =>
      done(
        container.catalogUseCases.transferStock.execute({
          ...{
            productId,
            fromLocationId: 'stock-location-clinic-default',
            toLocationId: 'truck',
            quantity: 4,
          },
          user: CATALOG_MASTER,
        }),
      ),
    lose: ({ container }, productId) =>
      done(
        container.catalogUseCases.writeOffStock.execute({
          ...{ productId, quantity: 2, reasonCode: 'loss', note: '', batchNumber: '', locationId: '' },
          user: CATALOG_MASTER,
        }),
      ),
    remove: ({ container }, productId) =>
      done(
        container.catalogUseCases.deleteProduct.execute({ productId, password: '', user: CATALOG_MASTER }),
      ),
  },
  async findWrong({ container }, { id, office, stable }) {
    const found: string[] = [];
    const did = [office, stable];
    const product = await container.products.getById(id);
    if (!product) return ['the product is gone'];
    // Movements add up although each device typed a count: `bring` on both sides gives 20, `bring`
    // with `lose` 13.
    const stock = did.reduce((sum, work) => sum + (STOCK[work] ?? 0), 10);
    if (product.stockQuantity !== stock) found.push(`${product.stockQuantity} in stock instead of ${stock}`);

    const costs = new Set(product.batches.map(({ unitCost }) => unitCost));
    // Goods from both devices must cost what the product says now, even if one side changed the
    // cost. Without batches there is nothing to compare.
    if ([...costs].some((cost) => cost !== product.realCost))
      found.push(`its goods cost ${[...costs].join(' and ')} instead of ${product.realCost}`);

    // Goods come back whenever they arrived, and with them the product; of an edit and a deletion the later counts.
    const isGone =
      did.includes('remove') &&
      !did.some((work) => (STOCK[work] ?? 0) > 0) &&
      !isOneOf(Object.keys(EDITS), stable);
    // An edit in the office and a deletion in the stable leave it deleted; the other way round it
    // stays.
    if (isGone !== Boolean(product.deletedAt)) found.push(isGone ? 'it is back' : 'it was deleted');
    const edits = did.map((work): Partial<ProductForm> => EDITS[work as keyof typeof EDITS] ?? {});
    const notes = edits.flatMap((edit) => edit.notes ?? []);
    // Both notes have to be there, as text can be joined; a choice of one would lose words.
    if (!notes.every((note) => product.notes.includes(note)))
      found.push(`of the notes is left: ${product.notes}`);
    // Passes true, so two prices aren't reported for want of a question; one of the typed values
    // must still stand.
    found.push(...findLostWords(productToForm(product), edits, true));
    const [unit] = product.saleUnits;
    // The first sale unit repeats price and name, and has to follow when either is edited.
    if (unit?.price !== product.salePrice)
      found.push(`sold at ${unit?.price} instead of ${product.salePrice}`);
    if (unit?.displayName !== product.name) found.push(`sold as ${unit?.displayName}, not ${product.name}`);
    return found;
  },
};
