/*
 * Guides a clinic through its set-up tasks, each with a button that leads to its module. A live
 * query reads which records exist already, and a step that has an isDone test is checked against
 * them, which turns its number into a tick and its button from opening to reviewing. Nothing is
 * rendered until the query has answered, nor once there are encounters.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import type { RouteKey } from '@/app/modules.ts';
import { useModuleNavigation } from '@/app/navigation.ts';
import { dashboardReader } from '@/container/reports.ts';
import type { FirstStepsTaken } from '@/reports/model/first-steps.ts';
import { Button, Section } from '@/ui/index.ts';
import './first-steps.css';

interface FirstStep {
  route: RouteKey;
  label: string;
  description: string;
  /**
   * Left out where the facts read say nothing about the step; such a step keeps its number and
   * never shows as done.
   */
  isDone?: (taken: FirstStepsTaken) => boolean;
}

const STEPS: readonly FirstStep[] = [
  {
    route: 'empresa',
    label: 'Configure sua empresa',
    description: 'Dados da clínica, valor por km e — se for emitir — a NFS-e.',
  },
  {
    route: 'clientes',
    label: 'Cadastre um cliente',
    description: 'O proprietário do animal.',
    isDone: ({ hasClients }) => hasClients,
  },
  {
    route: 'animais',
    label: 'Cadastre um animal',
    description: 'Vincule o equino ao proprietário.',
    isDone: ({ hasAnimals }) => hasAnimals,
  },
  {
    route: 'atendimentos',
    label: 'Faça o primeiro atendimento',
    description: 'Prontuário, itens e financeiro — funciona offline.',
  },
];

/** For a clinic without any visit yet. */
export function FirstSteps() {
  const navigate = useModuleNavigation();
  // Without dependencies the callback keeps one identity across renders; an inline function would
  // be a new query each time.
  const { result: taken } = useLiveQuery(useCallback(() => dashboardReader.readFirstSteps(), []));
  if (!taken || taken.hasEncounters) return null;
  return (
    <Section
      title="Primeiros passos"
      description="Configure o essencial e faça seu primeiro atendimento — leva poucos minutos."
    >
      <ol className="first-steps">
        {STEPS.map(({ route, label, description, isDone }, place) => {
          // Places count from 0, so the second step shows 2 until hasClients holds, and a tick
          // from then on.
          const hasTaken = isDone?.(taken) ?? false;
          return (
            <li key={route} className={hasTaken ? 'is-done' : undefined}>
              <i>{hasTaken ? '✓' : place + 1}</i>
              <div>
                <b>{label}</b>
                <p>{description}</p>
              </div>
              <Button
                size="sm"
                aria-label={`${hasTaken ? 'Revisar' : 'Abrir'}: ${label}`}
                onClick={() => navigate(route)}
              >
                {hasTaken ? 'Revisar' : 'Abrir'}
              </Button>
            </li>
          );
        })}
      </ol>
    </Section>
  );
}
