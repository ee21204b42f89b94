/*
 * Gathers the warnings for one stay into a single list: a double admission, whatever the live
 * billing query reports as unbilled, and each clinical note of category alert with its author and
 * time. The first two entries may be false or undefined, so the list is filtered before it is
 * drawn, and a stay without warnings renders nothing.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { isAdmittedTwice } from '@/clinical/model/hospitalization.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { stayBilling } from '@/container/clinical.ts';
import { formatDateTimeBR, joinPresent } from '@/lib/formats.ts';
import { InlineEmptyState } from '@/ui/index.ts';

/** What two people did without knowing of each other, and only people can put right. */
export function StayAlerts({ stay, stays }: { stay: Hospitalization; stays: readonly Hospitalization[] }) {
  // Memoized on the stay, so the query function stays the same between renders until another stay
  // object arrives.
  const findUnbilled = useCallback(() => stayBilling.findUnbilled(stay), [stay]);
  const unbilled = useLiveQuery(findUnbilled).result;
  const alerts = [
    isAdmittedTwice(stay, stays) && 'Este animal foi internado duas vezes. Dê alta em uma das internações.',
    unbilled,
    ...stay.clinicalNotes
      .filter(({ category }) => category === 'alert')
      .map(
        ({ text, author, occurredAt }) => `${text} (${joinPresent([author, formatDateTimeBR(occurredAt)])})`,
      ),
  ];
  return alerts
    .filter((alert) => alert)
    .map((alert) => (
      <InlineEmptyState key={String(alert)} tone="warning" className="stay-alert">
        {alert}
      </InlineEmptyState>
    ));
}
