/*
 * Sums up the accounts in a row of six figures. Five are counted from the given list; the number
 * of exceptions comes from the caller and concerns only the selected account. Some tones depend on
 * the count, so that a figure stands out only when there is something to see.
 */
import type { User } from '@/identity/model/user.ts';
import { FigureRow } from '@/ui/index.ts';

/** Over all accounts, whatever the filters show. */
export function UserFigures({ users, exceptionCount }: { users: readonly User[]; exceptionCount: number }) {
  const count = (matches: (user: User) => boolean) => users.filter(matches).length;
  // The active ones are the rest of the total, so the two always add up: of 10 accounts with 3
  // inactive, 7 are active.
  const inactive = count((user) => !user.isActive);
  // Closed accounts count here too, so one account can be both inactive and pending. Zero pending
  // is shown as a success, whereas zero inactive is merely neutral.
  const pending = count((user) => user.mustChangePassword);
  return (
    <FigureRow
      figures={[
        { id: 'total', label: 'Total de usuários', value: users.length, description: 'base local atual' },
        {
          id: 'active',
          label: 'Ativos',
          value: users.length - inactive,
          description: 'com acesso liberado',
          tone: 'success',
        },
        {
          id: 'inactive',
          label: 'Inativos',
          value: inactive,
          description: 'sem acesso no momento',
          tone: inactive > 0 ? 'warning' : 'neutral',
        },
        {
          id: 'administrators',
          label: 'Administradores',
          value: count((user) => user.role !== 'user'),
          description: 'administradores e Master',
          tone: 'info',
        },
        {
          id: 'pending',
          label: 'Troca pendente',
          value: pending,
          description: 'exigem redefinição',
          tone: pending > 0 ? 'warning' : 'success',
        },
        {
          id: 'exceptions',
          label: 'Exceções operacionais',
          value: exceptionCount,
          description: 'no usuário selecionado',
        },
      ]}
    />
  );
}
