/*
 * Shows what a screen displays when it has no content to offer: empty, failed and loading states,
 * followed by a supporting panel with an empty card in it. Everything is fixed markup without
 * state, so the buttons do nothing and the loading samples never finish, which keeps each state in
 * view for as long as needed.
 */
import { Plus, Search } from 'lucide-react';
import { Button } from '../buttons/button.tsx';
import { MetricGrid } from '../layout/containers.tsx';
import { SupportingPanel } from '../layout/section.tsx';
import { SurfaceCard } from '../layout/surface-card.tsx';
import { LoadingWorklist, LoadingWorkspace } from '../states/loading.tsx';
import { EmptyState, ErrorState, InlineEmptyState } from '../states/messages.tsx';
import { SkeletonCard } from '../states/skeleton.tsx';
import { Sample } from './sample.tsx';

/**
 * The samples are returned in a fragment, so they become direct children of the gallery column
 * that holds them. Small counts, three rows and one section, are passed to the loading pieces. The
 * full `EmptyState` takes an icon and actions, whereas the inline one takes just its text and, for
 * the warning, a tone.
 */
export function StateSamples() {
  return (
    <>
      <Sample title="Vazio">
        <EmptyState
          icon={<Search className="icon" />}
          title="Nenhum cliente encontrado"
          description="Ajuste o termo da busca para localizar um cadastro existente."
          actions={<Button icon={<Plus className="icon" />}>Novo cliente</Button>}
        />
        <InlineEmptyState>Nenhum anexo neste atendimento.</InlineEmptyState>
        <div className="gallery__line" />
        <InlineEmptyState tone="warning">Este animal tem vacinas vencidas.</InlineEmptyState>
      </Sample>
      <Sample title="Erro">
        <ErrorState
          title="Falha ao carregar o dashboard"
          description="A base local não respondeu a tempo."
          actions={<Button size="sm">Tentar novamente</Button>}
        />
      </Sample>
      <Sample title="Carregando">
        <MetricGrid>
          <SkeletonCard />
          <SkeletonCard />
          <SkeletonCard />
        </MetricGrid>
        <LoadingWorklist rows={3} />
        <div className="gallery__line" />
        <LoadingWorkspace sections={1} />
      </Sample>
      <Sample title="Painel de apoio">
        <SupportingPanel title="Monitoramento" description="Próximos 7 dias.">
          <SurfaceCard
            eyebrow="Agenda"
            title="Próximos agendamentos"
            description="Visitas e retornos."
            footer={<Button size="sm">Abrir agenda</Button>}
          >
            <InlineEmptyState>Nada agendado.</InlineEmptyState>
          </SurfaceCard>
        </SupportingPanel>
      </Sample>
    </>
  );
}
