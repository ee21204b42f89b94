/*
 * Stores exams and lists the active ones: the index finds those with the status 'ATIVO', and
 * deleted ones are dropped afterwards.
 */
import type { Exam } from '@/catalog/model/billables.ts';
import { examMapper } from '../mappers.ts';
import { EntityRepository } from './entity-repository.ts';
import { isNotDeleted } from './not-deleted.ts';

export class ExamsRepository extends EntityRepository<'exams', Exam> {
  constructor() {
    super('exams', examMapper);
  }

  async listActive(): Promise<Exam[]> {
    return (await this.listWhere('status', 'ATIVO')).filter(isNotDeleted);
  }
}
