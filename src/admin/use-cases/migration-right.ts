import { can } from '@/identity/model/permission-checks.ts';
import { refuse } from '@/lib/refusal.ts';

/** A plan rewrites visits and money: it is not enough that the panel hides its buttons. */
export function requireMigrationRight(permissions: readonly string[]): void {
  if (!can({ permissions }, 'backup.migration.execute'))
    refuse('Permissão insuficiente para aplicar planos de dados legados.');
}
