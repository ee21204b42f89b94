import { useCallback, useEffect, useState } from 'react';
import { subscribeLocalQuery } from '@/app/live-query.ts';
import { usersRepository } from '@/container/index.ts';
import type { User } from '@/identity/model/user.ts';
import { compareAlphaNumeric } from '@/lib/sorting.ts';
import { logger } from '@/platform/log.ts';

interface UserList {
  users: readonly User[];
  isLoading: boolean;
  error: string;
}

/** All accounts of the clinic, as they change here and on other devices. */
export function useUserList(): UserList & { reload: () => void } {
  const [attempt, setAttempt] = useState(0);
  const [list, setList] = useState<UserList>({ users: [], isLoading: true, error: '' });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads anew
  useEffect(() => {
    const subscription = subscribeLocalQuery(listUsers, {
      next: (users) => setList({ users, isLoading: false, error: '' }),
      error: (error) => {
        logger.module('users').error('Falha ao ler os usuários', { error: String(error) });
        setList(({ users }) => ({ users, isLoading: false, error: 'Erro ao carregar usuários.' }));
      },
    });
    return subscription.unsubscribe;
  }, [attempt]);

  const reload = useCallback(() => {
    setList(({ users }) => ({ users, isLoading: true, error: '' }));
    setAttempt((count) => count + 1);
  }, []);
  return { ...list, reload };
}

async function listUsers(): Promise<User[]> {
  const users = await usersRepository.list();
  return users.sort((a, b) => compareAlphaNumeric(a.fullName, b.fullName));
}
