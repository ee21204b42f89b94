/*
 * Lists the prescriptions already issued for a visit and follows them through a live query.
 * Reprinting is left to the caller, who gets the whole record, not just its number.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { prescriptionsRepository } from '@/container/index.ts';
import type { Prescription } from '@/encounters/domain/model/prescription.ts';
import { pluralize } from '@/lib/formats.ts';
import { Button } from '@/ui/index.ts';

interface IssuedPrescriptionsProps {
  encounterId: string;
  onReprint: (prescription: Prescription) => unknown;
}

export function IssuedPrescriptions({ encounterId, onReprint }: IssuedPrescriptionsProps) {
  // The query function keeps its identity until encounterId changes, so a mere redraw doesn't hand
  // the live query a new one.
  const issued = useLiveQuery(
    useCallback(() => prescriptionsRepository.listByEncounter(encounterId), [encounterId]),
  ).result;
  // No result yet and an empty list look the same: the heading is left out too.
  if (!issued?.length) return null;
  return (
    <section className="erp-form-section">
      <h3>Receitas já emitidas neste atendimento</h3>
      <ul className="issued-prescriptions">
        {issued.map((prescription) => (
          <li key={prescription.id}>
            {describe(prescription)}
            <Button
              size="sm"
              aria-label={`Reimprimir ${prescription.prescriptionNumber}`}
              onClick={() => onReprint(prescription)}
            >
              Reimprimir
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Counts the prescribed medicines, not the quantities to be bought.
 */
function describe({ prescriptionNumber, animalName, items }: Prescription): string {
  return [prescriptionNumber, animalName, pluralize(items.length, 'medicamento', 'medicamentos')].join(' · ');
}
