/** Offers a text to the device's other applications. False where there is no share sheet. */
export async function shareText(text: { title: string; text: string }): Promise<boolean> {
  if (typeof navigator.share !== 'function') return false;
  try {
    await navigator.share(text);
  } catch (error) {
    // Closing the sheet again is no failure.
    if (!(error instanceof Error && error.name === 'AbortError')) throw error;
  }
  return true;
}
