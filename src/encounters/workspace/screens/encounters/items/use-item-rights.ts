import { useCurrentUser } from '@/app/app-state.tsx';
import { can } from '@/identity/model/permission-checks.ts';

export function useItemRights() {
  const { user } = useCurrentUser();
  return {
    /** Prices and discounts of lines; everybody may change quantities. */
    mayPrice: can(user, 'atendimentos.item.value.edit'),
    mayRemove: can(user, 'atendimentos.item.delete'),
  };
}
