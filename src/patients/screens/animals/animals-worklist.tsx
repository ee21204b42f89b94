import { Plus } from 'lucide-react';
import { useIsPhone } from '@/app/window-width.ts';
import { WorklistPage } from '@/app/worklist-page.tsx';
import { pluralize } from '@/lib/formats.ts';
import { Button, ContentStack, FigureRow, Section } from '@/ui/index.ts';
import { AnimalFilterFields } from './animal-filters.tsx';
import './animals.css';
import { AnimalsTable } from './animals-table.tsx';
import type { AnimalsState } from './use-animals-state.ts';

export function AnimalsWorklist({ screen }: { screen: AnimalsState }) {
  const isPhone = useIsPhone();
  return (
    <WorklistPage
      kicker="Pacientes"
      title="Animais"
      description="Cadastro, resumo sanitário e histórico clínico dos equinos da clínica."
      createLabel="Novo animal"
      onCreate={screen.openCreate}
      onReload={screen.reload}
      reloadName="Atualizar lista de animais"
    >
      <ContentStack>
        <AnimalFigures screen={screen} />
        <AnimalFilterFields screen={screen} />
      </ContentStack>
      <Section
        title="Fila operacional"
        description="Worklist com leitura rápida, seleção direta e acesso imediato à ficha do animal."
        actions={
          <>
            <span>{pluralize(screen.filtered.length, 'animal elegível', 'animais elegíveis')}</span>
            {!isPhone && (
              <Button size="sm" icon={<Plus className="icon" />} onClick={screen.openCreate}>
                Novo animal
              </Button>
            )}
          </>
        }
      >
        <AnimalsTable screen={screen} />
      </Section>
    </WorklistPage>
  );
}

function AnimalFigures({ screen }: { screen: AnimalsState }) {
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
