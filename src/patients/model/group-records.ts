/**
 * Groups records by key in one pass; keys keep the order of first appearance, records their own.
 */
export function groupRecords<Entry>(
  records: readonly Entry[],
  keyOf: (record: Entry) => string,
): Map<string, Entry[]> {
  const groups = new Map<string, Entry[]>();
  for (const record of records) {
    const group = groups.get(keyOf(record));
    if (group) group.push(record);
    else groups.set(keyOf(record), [record]);
  }
  return groups;
}
