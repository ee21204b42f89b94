/** Locks, sessions and confirmed identities last until a time by the device's clock. */
export function deadlineIn(milliseconds: number): string {
  return new Date(Date.now() + milliseconds).toISOString();
}

export function isAhead(deadline: string | null): boolean {
  return deadline !== null && Date.parse(deadline) > Date.now();
}
