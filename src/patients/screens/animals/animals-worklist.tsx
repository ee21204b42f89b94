/*
 * Lays out the animals page around the table: heading, create and reload buttons, figures and
 * filters. Everything is read from the screen state passed in, and that same object goes on to the
 * figures, the filters and the table, so a changed filter reaches all three together.
 */
import { WorklistPage } from '@/app/worklist-page.tsx';
import { pluralize } from '@/lib/formats.ts';
import { ContentStack, FigureRow } from '@/ui/index.ts';
import { AnimalFilterFields } from './animal-filters.tsx';
import { AnimalsTable } from './animals-table.tsx';
import type { AnimalsScreenState } from './use-animals-state.ts';

export function AnimalsWorklist({ screen }: { screen: AnimalsScreenState }) {
  return (
    <WorklistPage
      kicker="Pacientes"
      title="Animais"
      description="Cadastro, resumo sanitário e histórico clínico dos equinos da clínica."
      createLabel="Novo animal"
      onCreate={screen.openCreate}
      onReload={screen.reload}
      reloadName="Atualizar lista de animais"
      tools={
        <ContentStack>
          <AnimalFigures screen={screen} />
          <AnimalFilterFields screen={screen} />
        </ContentStack>
      }
      listDescription="Worklist com leitura rápida, seleção direta e acesso imediato à ficha do animal."
      listed={pluralize(screen.filtered.length, 'animal elegível', 'animais elegíveis')}
    >
      <AnimalsTable screen={screen} />
    </WorklistPage>
  );
}

/**
 * Three figures come ready-made from the screen's metrics, while the last one is counted here from
 * the filtered rows and so agrees with the number that the worklist shows as `listed`. Deceased
 * animals have no figure of their own; the label of `inactive` covers them.
 */
function AnimalFigures({ screen }: { screen: AnimalsScreenState }) {
  const { total, active, inactive } = screen.metrics;
  return (
    <FigureRow
      figures={[
        { id: 'total', label: 'Total', value: total, description: 'animais cadastrados' },
        { id: 'active', label: 'Ativos', value: active, description: 'em acompanhamento', tone: 'success' },
        {
          id: 'inactive',
          label: 'Inativos/óbito',
          value: inactive,
          description: 'fora da operação ativa',
          tone: 'neutral',
        },
        {
          id: 'listed',
          label: 'Listados',
          value: screen.filtered.length,
          description: 'no recorte atual',
          tone: 'info',
        },
      ]}
    />
  );
}
