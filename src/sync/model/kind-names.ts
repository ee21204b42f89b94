import { normalizeEntityTypeName } from './conflict.ts';
import { NO_REVISION, type StandsWhole } from './merge-rules.ts';

interface NamedKind {
  readonly label: string;
  readonly versions: 'merged' | StandsWhole;
  readonly pulledAs: readonly string[];
}

/** What is known of a kind of record by the name that a change, or an entry of the audit trail, gives it. */
export class KindNames {
  private readonly kinds: readonly NamedKind[];

  constructor(kinds: readonly NamedKind[]) {
    this.kinds = kinds;
  }

  /** "Atendimento" for "encounter" and "encounters"; the audit trail also writes "batch_close". */
  syncEntityLabel(entityName: string): string {
    return this.find(entityName, (name) => singularOf(name.replaceAll('_', '')))?.label ?? entityName;
  }

  /** For a change that names no revision. Whatever is merged must not replace what others wrote since. */
  findUnseenRevision(aggregateType: string): string | undefined {
    const { versions = 'merged' } = this.find(aggregateType, normalizeEntityTypeName) ?? {};
    return versions === 'merged' ? NO_REVISION : undefined;
  }

  private find(wanted: string, read: (name: string) => string): NamedKind | undefined {
    return this.kinds.find(({ pulledAs }) => pulledAs.some((name) => read(name) === read(wanted)));
  }
}

/** Some writers name a kind of record in the singular. */
export function singularOf(entityName: string): string {
  return normalizeEntityTypeName(entityName).replace(/s$/, '');
}
