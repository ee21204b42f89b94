/** Empty for what was thrown without a message. */
export function failureMessage(error: unknown): string {
  return error instanceof Error ? error.message : '';
}
