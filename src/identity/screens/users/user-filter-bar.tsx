/*
 * Draws the search field, the two selects and the reload button above the list of accounts. It
 * keeps no state: each change hands a complete new set of filters to `onChange`, with the other
 * fields as they were.
 */
import { RefreshCw } from 'lucide-react';
import { Button, Field, SearchInput, Select } from '@/ui/index.ts';
import type { UserFilters } from './user-filters.ts';

interface UserFilterBarProps {
  filters: UserFilters;
  onChange: (filters: UserFilters) => void;
  /**
   * Called without arguments; the click event isn't passed on.
   */
  onReload: () => void;
}

/**
 * `as const` keeps the values as literals, which lets `choose` match them against the type of the
 * filter.
 */
const ROLES = [
  { value: 'all', label: 'Todos' },
  { value: 'master', label: 'Master' },
  { value: 'admin', label: 'Administrador' },
  { value: 'user', label: 'Usuário' },
] as const;

const STATUSES = [
  { value: 'all', label: 'Todos' },
  { value: 'active', label: 'Ativos' },
  { value: 'inactive', label: 'Inativos' },
] as const;

export function UserFilterBar({ filters, onChange, onReload }: UserFilterBarProps) {
  // A select reports a plain string. Looking it up among the options gives back a properly typed
  // value without a cast, and a string that is no option changes nothing. With 'inactive' for
  // `status`, `onChange` gets the same search and role and the new status.
  function choose<const Name extends 'role' | 'status'>(
    name: Name,
    options: readonly { value: UserFilters[Name] }[],
    value: string,
  ) {
    const option = options.find((each) => each.value === value);
    if (option) onChange({ ...filters, [name]: option.value });
  }
  return (
    <search className="erp-user-filters" aria-label="Filtros de usuários">
      <Field label="Busca rápida" htmlFor="users-search">
        <SearchInput
          id="users-search"
          value={filters.search}
          placeholder="Buscar por nome, login ou CRMV"
          onChange={(search) => onChange({ ...filters, search })}
        />
      </Field>
      <Select
        label="Perfil"
        options={ROLES}
        value={filters.role}
        onChange={(event) => choose('role', ROLES, event.target.value)}
      />
      <Select
        label="Status"
        options={STATUSES}
        value={filters.status}
        onChange={(event) => choose('status', STATUSES, event.target.value)}
      />
      <Button icon={<RefreshCw className="icon" />} onClick={() => onReload()}>
        Atualizar
      </Button>
    </search>
  );
}
