import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { uptime } from 'node:os';
import { join } from 'node:path';

/** Two servers that append to one journal would destroy it. */
export function lockFolder(folder: string): () => void {
  const lock = join(folder, 'server.pid');
  const owner = readOwner(lock);
  if (owner !== process.pid && isRunning(owner)) {
    throw new Error(`A pasta ${folder} está em uso pelo servidor de processo ${owner}: feche-o antes.`);
  }
  writeFileSync(lock, String(process.pid));
  return () => rmSync(lock, { force: true });
}

/** A lock from before the machine started names a process that is another one by now. */
function readOwner(lock: string): number {
  const machineStartedAt = Date.now() - uptime() * 1000;
  if (!existsSync(lock) || statSync(lock).mtimeMs < machineStartedAt) return 0;
  return Number(readFileSync(lock, 'utf8'));
}

function isRunning(pid: number): boolean {
  if (!(pid > 0)) return false;
  try {
    return process.kill(pid, 0);
  } catch (failure) {
    const isAnotherUsers = failure instanceof Error && 'code' in failure && failure.code === 'EPERM';
    return isAnotherUsers;
  }
}
