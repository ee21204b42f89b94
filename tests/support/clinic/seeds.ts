let drawn = 0;

/**
 * Chance finds what nobody thought of, so each run draws anew. CI draws the same each time: a change must not be
 * refused for what another one left behind.
 */
export function drawSeed(): number {
  drawn += 1;
  return process.env['CI'] ? drawn : Math.floor(Math.random() * 1e6);
}

/** MONEY_TEST_SEEDS=17,4711, if that is the variable, tells those again, for whoever looks into a failure. */
export function chooseSeeds(variable: string, count: number): number[] {
  const given = (process.env[variable] ?? '').split(',').filter(Boolean).map(Number);
  return given.length > 0 ? given : Array.from({ length: count }, drawSeed);
}
