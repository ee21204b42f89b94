/*
 * Holds the state behind the fiscal screen and carries out its operations. Live records are
 * counted and filtered for display, while a selection is kept as an id and looked up in the
 * current records. Transmission and cancellation share one path that marks the note as busy, sends
 * the typed password with the user, and then clears both. Drafting and cancelling are states whose
 * non-null value opens the matching dialog.
 */
import { useMemo, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { useFirstShown } from '@/app/first-shown.ts';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useLiveRecords } from '@/app/live-records.ts';
import { attempt, showRefusal } from '@/app/outcomes.ts';
import { notaFiscalUseCases } from '@/container/finance.ts';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import {
  countNotes,
  filterNotes,
  NO_NOTE_FILTERS,
  type NotaFiscalFilters,
} from '@/finance/model/nota-fiscal-list.ts';
import { findDraftRefusal } from '@/finance/model/nota-fiscal-rules.ts';
import { INVOICES } from '@/finance/widgets/live-invoices.ts';
import { showToast } from '@/ui/index.ts';

/**
 * A single shared array for the time before records arrive. A literal [] in the default would be
 * new on every render and defeat both useMemo calls.
 */
const NO_NOTES: readonly NotaFiscal[] = [];

/** The service invoices and what can be done with one of them. */
export function useInvoices() {
  const { user } = useCurrentUser();
  const { records: notes = NO_NOTES, ...list } = useLiveRecords(INVOICES);
  const [filters, setFilters] = useState(NO_NOTE_FILTERS);
  // Storing the id rather than the note means that a reloaded record shows its new status without
  // being selected again. If the note disappears, the lookup finds nothing.
  const [selectedId, setSelectedId] = useState<string>();
  const first = useFirstShown(notes);
  // null means closed and {} an empty new draft; typed carries input brought back from a draft
  // left behind.
  const [drafting, setDrafting] = useState<{ typed?: unknown } | null>(null);
  const [cancelling, setCancelling] = useState<NotaFiscal | null>(null);
  const [busyId, setBusyId] = useState<string | null>(null);
  /** Typed anew for every request: it lives here and nowhere else. */
  const [certificatePassword, setCertificatePassword] = useState('');

  // The second argument is undefined while a draft is open, and a function otherwise. The callback
  // reopens the dialog with the typed values.
  useFormLeftBehind('invoice-draft', drafting ? undefined : async () => undefined, (_note, typed) =>
    setDrafting({ typed }),
  );

  // Both operations differ only in the call they make, so this supplies the note id, password and
  // user. It returns what attempt yields, which callers treat as possibly undefined.
  async function withPassword<Result extends object>(
    { id }: NotaFiscal,
    failed: string,
    operation: (request: {
      notaId: string;
      certificatePassword: string;
      user: typeof user;
    }) => Promise<Result>,
  ) {
    setBusyId(id);
    const done = await attempt(() => operation({ notaId: id, certificatePassword, user }), failed);
    setBusyId(null);
    // Runs after a failed attempt as well, so a retry needs the password typed again. The request
    // already received its copy above.
    setCertificatePassword('');
    return done;
  }

  return {
    ...list,
    user,
    notes,
    loading: !list.isComplete && !list.hasFailed,
    counts: useMemo(() => countNotes(notes), [notes]),
    visibleNotes: useMemo(() => filterNotes(notes, filters), [notes, filters]),
    filters,
    // Merging into current rather than the rendered filters keeps both changes when two updates
    // fall into one render.
    updateFilters: (changes: Partial<NotaFiscalFilters>) =>
      setFilters((current) => ({ ...current, ...changes })),
    chosen: notes.find(({ id }) => id === selectedId),
    selected: notes.find(({ id }) => id === selectedId) ?? first,
    select: setSelectedId,
    drafting,
    // The user's right to draft is checked before the dialog opens, so a refusal costs no typing.
    draft() {
      const refusal = findDraftRefusal(user);
      if (refusal) showRefusal(refusal);
      else setDrafting({});
    },
    stopDrafting: () => setDrafting(null),
    cancelling,
    setCancelling,
    busyId,
    certificatePassword,
    setCertificatePassword,
    // An undefined result matches neither outcome, so no message is added to the one for the
    // failure.
    async transmit(nota: NotaFiscal) {
      const sent = await withPassword(nota, 'Falha ao transmitir nota fiscal.', (request) =>
        notaFiscalUseCases.transmission.transmit(request),
      );
      if (sent?.outcome === 'waiting')
        showToast(
          'Sem internet, a nota não foi enviada. Transmita-a de novo quando houver conexão.',
          'warning',
        );
      if (sent?.outcome === 'authorized')
        showToast(`NFS-e ${sent.nota.nfseNumero} autorizada com sucesso.`, 'success');
    },
    async cancel(nota: NotaFiscal, motivo: string) {
      const cancelled = await withPassword(nota, 'Falha ao cancelar nota fiscal.', (request) =>
        notaFiscalUseCases.transmission.cancel({ ...request, motivo }),
      );
      // After a failure the dialog stays open, since cancelling is reset only on success.
      if (!cancelled) return;
      setCancelling(null);
      showToast('Nota fiscal cancelada com sucesso.', 'success');
    },
  };
}

/**
 * Derived from the hook, so the components' prop type follows whatever it returns.
 */
export type Invoices = ReturnType<typeof useInvoices>;
