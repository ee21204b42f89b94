/**
 * Readers for money records that lie in storage or come from the server. They convert what is there and
 * fill in only what is missing.
 */
export function textOr(value: unknown, fallback: string): string {
  return value === undefined || value === null ? fallback : String(value);
}

export function numberOr(value: unknown, fallback: number): number {
  return value === undefined || value === null ? fallback : Number(value);
}

/**
 * A status that only a newer version knows stays as it is: read as the default, a record that version took
 * out of use would ask the client for money again.
 */
export function statusOr<Status extends string>(value: unknown, fallback: Status): Status {
  return (value ?? fallback) as Status;
}
