/*
 * Draws the same table twice, in a roomy and in a tight density. Both copies spread one props
 * object, so selecting a row or sorting in either changes both.
 */
import { type CSSProperties, useState } from 'react';
import { DataTable, type DataTableProps } from '../table/data-table.tsx';
import { Sample } from './sample.tsx';
import { CLIENT_COLUMNS, SAMPLE_CLIENTS, type SampleClient, summarizeClient } from './sample-clients.tsx';

/** Both densities beside each other, whichever the document has. */
const COMFORTABLE = { '--cell-y': '12px' } as CSSProperties;
/**
 * Custom properties inherit, so setting one on the wrapper reaches the cells inside. The cast is
 * needed because `CSSProperties` doesn't know such names.
 */
const COMPACT = { '--cell-y': '4px' } as CSSProperties;

export function TableSamples() {
  const [selected, setSelected] = useState('2');
  const [descending, setDescending] = useState(false);
  // `toReversed` returns a new array, which leaves the shared samples untouched; ids run 1, 2, 3
  // or, descending, 3, 2, 1.
  const table: DataTableProps<SampleClient> = {
    label: 'Clientes',
    rows: descending ? SAMPLE_CLIENTS.toReversed() : SAMPLE_CLIENTS,
    rowKey: (client) => client.id,
    columns: CLIENT_COLUMNS,
    summary: summarizeClient,
    selectedKey: selected,
    onOpen: (client) => setSelected(client.id),
    sort: { by: 'name', descending },
    onSort: () => setDescending(!descending),
    empty: null,
  };
  return (
    <>
      <Sample title="Tabela confortável">
        <div style={COMFORTABLE}>
          <DataTable {...table} />
        </div>
      </Sample>
      <Sample title="Tabela compacta">
        <div style={COMPACT}>
          <DataTable {...table} />
        </div>
      </Sample>
    </>
  );
}
