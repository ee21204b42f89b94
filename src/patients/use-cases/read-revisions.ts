import type { Stores } from '@/store/types.ts';

/** The versions of the records that the server last acknowledged; a record it doesn't know has none. */
export async function readRevisions(
  syncRecords: Pick<Stores['syncRecords'], 'getByEntity'>,
  entityName: string,
  records: readonly { readonly id: string }[],
): Promise<Map<string, string | undefined>> {
  const revisions = records.map(async ({ id }) => {
    const record = await syncRecords.getByEntity(entityName, id);
    return [id, record?.remoteRevision] as const;
  });
  return new Map(await Promise.all(revisions));
}
