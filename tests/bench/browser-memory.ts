import { readdirSync, readFileSync } from 'node:fs';

const PERIOD_MS = 250;

/** The most memory that all processes of this test's browser ever take up together, in bytes. */
export async function measurePeak(work: () => Promise<void>): Promise<number> {
  let peak = 0;
  const watch = setInterval(() => {
    peak = Math.max(peak, readMemory());
  }, PERIOD_MS);
  try {
    await work();
  } finally {
    clearInterval(watch);
  }
  return peak;
}

/** Shared pages count once: each process has its proportional share of them. */
function readMemory(): number {
  const parents = readParents();
  const isBrowser = (pid: string): boolean => {
    const parent = parents.get(pid);
    return parent !== undefined && (parent === String(process.pid) || isBrowser(parent));
  };
  return [...parents.keys()].filter(isBrowser).reduce((sum, pid) => sum + readShare(pid), 0);
}

function readParents(): Map<string, string> {
  const parents = new Map<string, string>();
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    const [, parent] = /^PPid:\s+(\d+)/m.exec(readOrNothing(`/proc/${pid}/status`)) ?? [];
    if (parent) parents.set(pid, parent);
  }
  return parents;
}

function readShare(pid: string): number {
  const [, kilobytes = '0'] = /^Pss:\s+(\d+)/m.exec(readOrNothing(`/proc/${pid}/smaps_rollup`)) ?? [];
  return Number(kilobytes) * 1024;
}

/** Processes end at any time. */
function readOrNothing(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
