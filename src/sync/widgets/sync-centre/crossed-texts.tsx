/*
 * Sets the two versions of each differing text side by side, one section per field that
 * `compareTexts` returns.
 */
import { MISSING_VALUE } from '@/lib/formats.ts';
import type { SyncConflictRecord } from '@/sync/model/conflict.ts';
import { compareTexts } from './readable-record.ts';
import './crossed-texts.css';

/** What two people wrote in the same place, each whole. */
export function CrossedTexts({ texts }: { texts: SyncConflictRecord }) {
  // An absent text arrives as an empty string, which `||` turns into the mark for a missing value.
  return compareTexts(texts).map(({ field, own, others }) => (
    <section key={field} className="crossed-texts">
      <h3>{field}</h3>
      <div>
        <p className="muted">Seu texto</p>
        <p>{own || MISSING_VALUE}</p>
      </div>
      <div>
        <p className="muted">Texto da outra pessoa</p>
        <p>{others || MISSING_VALUE}</p>
      </div>
    </section>
  ));
}
