const LOCATION_LABELS: Readonly<Record<string, string>> = {
  campo: 'Campo',
  clinica: 'Clínica',
  haras: 'Haras',
  outro: 'Outro',
};

/** The places of a visit that have a code; the clinic's own are called what they are. */
export function describeLocation(location: string): string {
  return LOCATION_LABELS[location] ?? location;
}
