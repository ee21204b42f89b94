/*
 * Picks the dialog that matches the kind of entry and passes it the remaining props unchanged.
 */
import type { ComponentType } from 'react';
import type { EntryKind } from '../use-reproduction-state.ts';
import { CoverDialog } from './cover-dialog.tsx';
import type { EntryProps } from './entry-form.tsx';
import { ExamDialog } from './exam-dialog.tsx';
import { FoalingDialog } from './foaling-dialog.tsx';
import { ProtocolDialog } from './protocol-dialog.tsx';

/**
 * Typed by EntryKind, so a new kind does not compile until it has a dialog here.
 */
const DIALOGS: Readonly<Record<EntryKind, ComponentType<EntryProps>>> = {
  cover: CoverDialog,
  exam: ExamDialog,
  foaling: FoalingDialog,
  protocol: ProtocolDialog,
};

export function EntryDialog({ kind, ...entry }: EntryProps & { kind: EntryKind }) {
  // Capitalised because JSX would take a lower-case name for an HTML tag.
  const Dialog = DIALOGS[kind];
  return <Dialog {...entry} />;
}
