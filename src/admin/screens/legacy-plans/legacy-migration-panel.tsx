/*
 * Shows a legacy plan's way from choosing the file to the finished application, as one section.
 * The hook owns the state and the handlers; here `phase` decides which blocks and buttons appear.
 * The texts come from the loaded plan, so both kinds of plan share this panel. The figures stay in
 * place from the simulation on, first above the confirm buttons and later above the closing note.
 */
import { FolderOpen } from 'lucide-react';
import { useRef } from 'react';
import { formatCount } from '@/lib/formats.ts';
import {
  ActionBar,
  Badge,
  Button,
  ContentStack,
  ErrorState,
  Fact,
  Facts,
  HiddenFileInput,
  InlineEmptyState,
  Section,
} from '@/ui/index.ts';
import type { LoadedPlan, PlanOutcome } from './loaded-plan.ts';
import { useLegacyMigration } from './use-legacy-migration.ts';
import './legacy-plans.css';

/** Corrections of what was imported from the clinic's earlier system, for those who may apply them. */
export function LegacyMigrationPanel() {
  const { state, canExecute, handleFileSelected, handleApply, reset } = useLegacyMigration();
  // `plan` and `outcome` enter the state together once a simulation succeeds. Until then both are
  // null, which is why the blocks below test them besides the phase.
  const { phase, plan, outcome } = state;
  // Links the visible button to the hidden file input, which is rendered in every phase, so the
  // button has something to click whenever it appears.
  const picker = useRef<HTMLInputElement>(null);
  // Cancelling is disabled while a plan is being applied. A reset at that point wouldn't stop the
  // write, and its end would then be merged into an idle state: phase `applied` with no plan, for
  // which no block is drawn.
  return (
    <Section
      title="Migração de dados legados"
      description="Aplica um plano de reparo já conferido, gerado a partir do sistema antigo da clínica. O sistema sempre simula primeiro e mostra o que vai acontecer — nada é gravado antes de você confirmar."
    >
      <HiddenFileInput triggerRef={picker} accept=".json,application/json" onChange={handleFileSelected} />
      <ContentStack>
        {phase === 'idle' && (
          <ActionBar>
            <Button
              size="lg"
              icon={<FolderOpen className="icon" />}
              disabled={!canExecute}
              onClick={() => picker.current?.click()}
            >
              Escolher arquivo do plano
            </Button>
          </ActionBar>
        )}
        {phase === 'reading' && <p role="status">Lendo e simulando…</p>}
        {phase === 'error' && (
          <ErrorState
            title="O arquivo não pôde ser usado"
            description={state.errorMessage}
            actions={<Button onClick={reset}>Escolher outro arquivo</Button>}
          />
        )}
        {plan && outcome && <Outcome fileName={state.fileName} planId={plan.planId} outcome={outcome} />}
        {plan && (phase === 'simulated' || phase === 'applying') && (
          <>
            <InlineEmptyState tone="warning">
              <strong>{plan.texts.check}</strong> {plan.texts.warning}
            </InlineEmptyState>
            <ActionBar>
              <Button disabled={phase === 'applying'} onClick={reset}>
                Cancelar
              </Button>
              <Button
                tone="danger"
                loading={phase === 'applying'}
                disabled={!canExecute}
                onClick={handleApply}
              >
                {phase === 'applying' ? 'Aplicando…' : plan.texts.apply}
              </Button>
            </ActionBar>
          </>
        )}
        {plan && phase === 'applied' && <Applied {...plan.texts} onClose={reset} />}
      </ContentStack>
    </Section>
  );
}

interface OutcomeProps {
  fileName: string;
  planId: string;
  /**
   * Holds the figures of the simulation, and after the application those of the real run, in the
   * same layout so that they can be compared.
   */
  outcome: PlanOutcome;
}

/**
 * Titles and labels double as React keys, so a title must be unique within an outcome and a label
 * within its group. The warning at the end appears when `missing` is above zero, which a repair
 * plan can cause and a financial plan can't.
 */
function Outcome({ fileName, planId, outcome }: OutcomeProps) {
  return (
    <>
      <p>
        <strong>Arquivo:</strong> {fileName} · <strong>Plano:</strong> {planId}
      </p>
      {outcome.groups.map(({ title, figures }) => (
        <section key={title} className="legacy-figures">
          <h3>{title}</h3>
          <Facts>
            {figures.map(([label, value]) => (
              <Fact key={label} label={label}>
                {value}
              </Fact>
            ))}
          </Facts>
        </section>
      ))}
      {outcome.missing > 0 && (
        <InlineEmptyState tone="warning">
          <strong>{formatCount(outcome.missing)} registro(s)</strong> do plano não existem neste dispositivo e
          serão ignorados. Se esse número for alto, o arquivo provavelmente é de outra base de dados.
        </InlineEmptyState>
      )}
    </>
  );
}

/**
 * Gets all the plan's texts spread in and picks the closing ones. `advice` is optional: the repair
 * plan brings one, the financial plan doesn't, and then its paragraph is left out. Closing resets
 * the hook to idle, which brings back the button for choosing a file.
 */
function Applied({ applied, appliedNote, advice, onClose }: LoadedPlan['texts'] & { onClose: () => void }) {
  return (
    <>
      <p>
        <Badge tone="success">{applied}</Badge> {appliedNote}
      </p>
      {advice && <p className="muted">{advice}</p>}
      <ActionBar>
        <Button tone="primary" onClick={onClose}>
          Concluir
        </Button>
      </ActionBar>
    </>
  );
}
