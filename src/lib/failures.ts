/** Empty for what was thrown without a message. */
export function failureMessage(error: unknown): string {
  return error instanceof Error ? error.message : '';
}

/** For logs, and where any words are better than none. */
export function failureText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
