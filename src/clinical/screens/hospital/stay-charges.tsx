import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import type { Hospitalization } from '@/clinical/model/hospitalization-record.ts';
import { stayBilling } from '@/container/clinical.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';

/** What the stay has put on the bill of its visit. */
export function StayCharges({ stay }: { stay: Hospitalization }) {
  const { encounterId, encounterNumber, chargeCaptures } = stay;
  const findEncounter = useCallback(() => stayBilling.findEncounter(encounterId), [encounterId]);
  // The server may have corrected the number since the admission.
  const number = useLiveQuery(findEncounter).result?.encounterNumber || encounterNumber;
  if (chargeCaptures.length === 0) return null;
  const total = chargeCaptures.reduce((sum, { quantity, unitPrice }) => sum + quantity * unitPrice, 0);
  return (
    <section className="stay-charges">
      <h3>
        Cobranças da internação <small>(lançadas no atendimento{number && ` ${number}`})</small>
      </h3>
      <ul>
        {chargeCaptures.map(({ id, description, quantity, unitPrice }) => (
          <li key={id}>
            <b>{description}</b>
            <span>
              {/* Of a part of a bottle, the bill says what its millilitres cost: no bottle has this price. */}
              {Number.isInteger(quantity) &&
                `${formatNumberInput(quantity)} × ${formatCurrencyBRL(unitPrice)} = `}
              <b>{formatCurrencyBRL(quantity * unitPrice)}</b>
            </span>
          </li>
        ))}
      </ul>
      <p className="stay-charges__total">
        Total acumulado: <b>{formatCurrencyBRL(total)}</b>
      </p>
      <p className="muted">
        Resumo do que a internação lançou. O fechamento financeiro é feito no módulo Atendimentos.
      </p>
    </section>
  );
}
