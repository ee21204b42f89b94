import type { IndexName } from '../tables.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

type SoftDeletedStore = 'prescriptions' | 'notasFiscais' | 'notasFiscaisItems';

/** For records whose rows are never removed: a deletion only marks them, and then no read gives them. */
export abstract class SoftDeletingRepository<
  Name extends SoftDeletedStore,
  Entity extends { deletedAt?: string | null | undefined },
> extends EntityRepository<Name, Entity> {
  protected override isListed(row: { deletedAt?: string | null | undefined }): boolean {
    return isNotDeleted(row);
  }

  override async getById(id: string): Promise<Entity | undefined> {
    const entity = await super.getById(id);
    return entity && isNotDeleted(entity) ? entity : undefined;
  }

  /** For whoever changes a record: a deletion is taken back, and a later change follows it. */
  readonly withDeleted = {
    getById: (id: string): Promise<Entity | undefined> => super.getById(id),
    upsert: (entity: Entity): Promise<void> => this.upsert(entity),
  };

  override async remove(id: string): Promise<void> {
    await this.softDelete(id, new Date().toISOString());
  }

  async softDelete(id: string, time: string): Promise<void> {
    await this.softDeleteWhere('id', id, time);
  }

  protected override async listWhere(index: IndexName<Name>, value: string): Promise<Entity[]> {
    return (await super.listWhere(index, value)).filter(isNotDeleted);
  }

  protected async softDeleteWhere(field: 'id' | IndexName<Name>, value: string, time: string): Promise<void> {
    const rows = this.table.where(field).equals(value);
    await rows.modify((row) => void Object.assign(row, { deletedAt: time, updatedAt: time }));
  }
}
