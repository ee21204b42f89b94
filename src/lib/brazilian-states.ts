/**
 * Pairs the codes of Brazil's states and of the Federal District with their names. The list of
 * codes is taken from the same table, so the two cannot drift apart.
 */
const STATE_NAMES: Readonly<Record<string, string>> = {
  AC: 'Acre',
  AL: 'Alagoas',
  AP: 'Amapá',
  AM: 'Amazonas',
  BA: 'Bahia',
  CE: 'Ceará',
  DF: 'Distrito Federal',
  ES: 'Espírito Santo',
  GO: 'Goiás',
  MA: 'Maranhão',
  MT: 'Mato Grosso',
  MS: 'Mato Grosso do Sul',
  MG: 'Minas Gerais',
  PA: 'Pará',
  PB: 'Paraíba',
  PR: 'Paraná',
  PE: 'Pernambuco',
  PI: 'Piauí',
  RJ: 'Rio de Janeiro',
  RN: 'Rio Grande do Norte',
  RS: 'Rio Grande do Sul',
  RO: 'Rondônia',
  RR: 'Roraima',
  SC: 'Santa Catarina',
  SP: 'São Paulo',
  SE: 'Sergipe',
  TO: 'Tocantins',
};

export const BRAZILIAN_STATE_CODES: readonly string[] = Object.keys(STATE_NAMES);

/** Empty for what is no state. */
export function resolveStateName(code: string): string {
  // " sp " still finds São Paulo.
  return STATE_NAMES[code.trim().toUpperCase()] ?? '';
}
