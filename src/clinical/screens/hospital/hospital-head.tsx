/*
 * Heads the hospital screen with its title, the actions on wards and admissions, and a row of
 * counts. The counts arrive ready-made in screen.summary; here they only get a text and a tone.
 * Which actions appear depends on the width of the window, and whether they can be used depends on
 * screen.canEdit.
 */
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { Button, FigureRow, PageHeader } from '@/ui/index.ts';
import { AdmitButton } from './admit-button.tsx';
import type { HospitalState } from './use-hospital-state.ts';

export function HospitalHead({ screen }: { screen: HospitalState }) {
  // On a phone the header has no actions: InternacaoModuleScreen puts the same two buttons in its
  // foot bar, so a change to one place usually concerns the other.
  const isPhone = useIsPhone();
  return (
    <>
      <PageHeader
        kicker="Clínico"
        title="Internação"
        description="Mural operacional de pacientes internados, baias, plano terapêutico, sinais vitais, evolução e alta."
        actions={
          !isPhone && (
            <>
              <ConnectionBadge />
              <Button
                disabled={!screen.canEdit}
                title={screen.canEdit ? undefined : 'Sem permissão para gerenciar setores/baias.'}
                onClick={() => screen.setIsManaging(true)}
              >
                Gerenciar baias
              </Button>
              <AdmitButton screen={screen} tone="primary" />
            </>
          )
        }
      />
      <HospitalFigures screen={screen} />
    </>
  );
}

/**
 * Three counts change tone as soon as they exceed 0: with no delayed task the figure is neutral,
 * with one it is danger. Active stays and expected discharges remain neutral whatever their
 * number, being ordinary work and no alarm.
 */
function HospitalFigures({ screen }: { screen: HospitalState }) {
  const { summary } = screen;
  return (
    <FigureRow
      figures={[
        {
          id: 'active',
          label: 'Internados ativos',
          value: summary.activeCount,
          description: 'Admitidos, em tratamento ou com alta prevista',
          tone: 'neutral',
        },
        {
          id: 'critical',
          label: 'Urgentes/críticos',
          value: summary.criticalCount,
          description: 'Prioridade clínica elevada',
          tone: summary.criticalCount > 0 ? 'danger' : 'neutral',
        },
        {
          id: 'isolation',
          label: 'Isolamento',
          value: summary.isolationCount,
          description: 'Requer manejo separado',
          tone: summary.isolationCount > 0 ? 'warning' : 'neutral',
        },
        {
          id: 'delayed',
          label: 'Tarefas atrasadas',
          value: summary.delayedTasksCount,
          description: 'Plano terapêutico fora do horário',
          tone: summary.delayedTasksCount > 0 ? 'danger' : 'neutral',
        },
        {
          id: 'ready',
          label: 'Alta prevista',
          value: summary.readyForDischargeCount,
          description: 'Prontos para checklist de saída',
          tone: 'neutral',
        },
      ]}
    />
  );
}
