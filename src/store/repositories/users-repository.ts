import type { User } from '@/identity/model/user.ts';
import { userMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';

export class UsersRepository extends EntityRepository<'users', User> {
  constructor() {
    super('users', userMapper);
  }

  async listActive(): Promise<User[]> {
    return (await this.list()).filter((user) => user.isActive);
  }

  /** More than one user may hold a login: the one that was replaced stays stored. */
  async listByLoginNormalized(login: string): Promise<User[]> {
    return this.listWhere('loginNormalized', login);
  }

  async getByLoginNormalized(login: string): Promise<User | undefined> {
    return (await this.listByLoginNormalized(login))[0];
  }
}
