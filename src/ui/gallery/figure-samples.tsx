/*
 * Renders samples of badges, status marks, facts, metric cards, avatars, chips and a quantity bar.
 * Nearly everything is fixed; the one piece of state is the selected figure, which goes down to
 * `FigureRow` and comes back through its `onSelect`. The list of figures stands outside the
 * component, so it is built once, when the module loads, and its amount is formatted then.
 */
import { useState } from 'react';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { Avatar } from '../figures/avatar.tsx';
import { Badge, StatusMark } from '../figures/badge.tsx';
import { Chip } from '../figures/chip.tsx';
import { Fact, Facts } from '../figures/facts.tsx';
import { type Figure, FigureRow } from '../figures/figure-row.tsx';
import { QuantityBar } from '../figures/quantity-bar.tsx';
import { Sample } from './sample.tsx';

/**
 * Gives `FigureRow` its id type, so that `selected`, `onSelect` and the list accept the same four
 * names and a misspelt one fails to compile.
 */
type FigureId = 'total' | 'active' | 'undocumented' | 'overdue';

/**
 * The counts are numbers, which `MetricCard` formats itself. The overdue amount is formatted here,
 * because as a bare number it would be shown as a count, without its currency.
 */
const FIGURES: readonly Figure<FigureId>[] = [
  { id: 'total', label: 'Total', value: 48, description: 'clientes cadastrados' },
  { id: 'active', label: 'Ativos', value: 44, description: 'com cadastro ativo', tone: 'success' },
  { id: 'undocumented', label: 'Sem documento', value: 4, description: 'exigem revisão', tone: 'warning' },
  {
    id: 'overdue',
    label: 'Vencido',
    value: formatCurrencyBRL(9579),
    description: '5 títulos',
    tone: 'danger',
  },
];

export function FigureSamples() {
  // One figure is active from the start. None of them is plain, so each can be clicked; clicking
  // the active one again keeps it selected, since the same id is set.
  const [figure, setFigure] = useState<FigureId>('active');
  // Without a picture the avatars show initials: "TS" for the name of several words, "B" for the
  // single word. A chip has its remove button as soon as `onRemove` is given, even if that does
  // nothing, as for the tag here. The share of 0.9 fills 90% of the bar.
  return (
    <>
      <Sample title="Situações">
        <div className="gallery__line">
          <Badge>Em Lote</Badge>
          <Badge tone="info">Em Atendimento</Badge>
          <Badge tone="success">Finalizado</Badge>
          <Badge tone="warning">Orçamento</Badge>
          <Badge tone="danger">Cancelado</Badge>
        </div>
        <div className="gallery__line">
          <Badge size="sm">Inativo</Badge>
          <Badge size="sm" tone="info">
            Sincronizando
          </Badge>
          <Badge size="sm" tone="success">
            Ativo
          </Badge>
          <Badge size="sm" tone="warning">
            5 dias
          </Badge>
          <Badge size="sm" tone="danger">
            12 dias em atraso
          </Badge>
        </div>
        <div className="gallery__line">
          <StatusMark tone="neutral">Aguardando</StatusMark>
          <StatusMark tone="info">Em andamento</StatusMark>
          <StatusMark tone="success">Operação estável</StatusMark>
          <StatusMark tone="warning">3 pendências</StatusMark>
          <StatusMark tone="danger">63 dias em atraso</StatusMark>
        </div>
      </Sample>
      <Sample title="Dados">
        <Facts>
          <Fact label="Espécie">Equino</Fact>
          <Fact label="Situação">
            <Badge tone="success">Ativo</Badge>
          </Fact>
        </Facts>
      </Sample>
      <Sample title="Indicadores">
        <FigureRow figures={FIGURES} selected={figure} onSelect={setFigure} />
        <div className="gallery__line" />
        <div className="gallery__line">
          <Avatar name="Trovão da Serra" size="sm" />
          <Avatar name="Trovão da Serra" />
          <Avatar name="Bolero" size="lg" />
          <Chip>
            <Avatar name="Trovão da Serra" size="sm" />
            Trovão da Serra
          </Chip>
          <Chip onRemove={() => {}} removeLabel="Remover etiqueta Cólica">
            Cólica
          </Chip>
          <span className="money">R$ 48.720,35</span>
        </div>
        <QuantityBar share={0.9} tone="success" />
      </Sample>
    </>
  );
}
