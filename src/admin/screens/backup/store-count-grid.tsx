/*
 * Lists the record counts under four fixed headings, picking the rows of each heading from the
 * given list by store name. Rows keep the order of that list, and a heading without matches still
 * shows.
 */
import type { StoreCount } from '@/admin/model/store-count.ts';
import { InlineEmptyState } from '@/ui/index.ts';

/**
 * A store whose name stands in no group gets no row, though the total in StorageStatus counts it.
 */
const GROUPS: readonly (readonly [label: string, stores: readonly string[]])[] = [
  ['Clínico', ['clients', 'animals', 'encounters', 'encounterItems', 'vaccineRecords']],
  ['Financeiro', ['charges', 'payments', 'suppliers', 'payableTitles']],
  ['Catálogo', ['products', 'serviceRecords', 'exams']],
  [
    'Infraestrutura',
    [
      ...['auditEvents', 'outbox', 'syncRecords', 'company'],
      ...['catalogs', 'appState', 'xmlImports', 'reproducaoFichas'],
    ],
  ],
];

export function StoreCountGrid({ counts, loading }: { counts: readonly StoreCount[]; loading: boolean }) {
  // On a later reload the old counts stay visible, since only an empty list gives way to this
  // message.
  if (loading && counts.length === 0) return <InlineEmptyState>Calculando registros...</InlineEmptyState>;
  return (
    <div className="backup-counts">
      {GROUPS.map(([label, stores]) => (
        <section key={label}>
          <h4>{label}</h4>
          <dl>
            {counts
              .filter(({ name }) => stores.includes(name))
              .map(({ name, label: store, count }) => (
                <div key={name} className={count > 0 ? undefined : 'is-empty'}>
                  <dt>{store}</dt>
                  <dd>{count.toLocaleString('pt-BR')}</dd>
                </div>
              ))}
          </dl>
        </section>
      ))}
    </div>
  );
}
