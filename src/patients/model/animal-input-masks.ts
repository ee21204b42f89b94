/** "450 kg" is a weight too. */
export function maskWeightInput(text: string): string {
  return text.replace(/[^\d.,]/g, '');
}

/** Printed in groups, searched for in one piece. */
export function maskMicrochipInput(text: string): string {
  return text.replace(/\s/g, '');
}
