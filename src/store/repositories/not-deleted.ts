/** Deleted records stay stored, so that other devices learn of it; screens don't see them. */
export function isNotDeleted(record: { readonly deletedAt?: string | null | undefined }): boolean {
  return !record.deletedAt;
}
