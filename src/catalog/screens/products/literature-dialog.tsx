/*
 * Searches the scientific literature for a medicine's dosage and hands a chosen work back to the
 * caller. The search state comes in from outside as `literature`, so it is not lost when this
 * dialog closes. The button starts a search with the ingredient and species of the product;
 * `SearchNotices` explains why there is no list, and each hit becomes a `Work`. `onUse` just
 * reports the hit: storing it as a source and closing the dialog are up to the caller.
 */
import type { LiteratureHit } from '@/catalog/model/literature.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { Badge, Button, InlineEmptyState, Input, Modal } from '@/ui/index.ts';
import type { LiteratureSearchState } from './use-literature-search.ts';

interface LiteratureDialogProps {
  literature: LiteratureSearchState;
  activeIngredient: string;
  species: string;
  /**
   * Receives the whole hit, so the caller decides which of its facts to keep.
   */
  onUse: (hit: LiteratureHit) => void;
  onClose: () => void;
}

export function LiteratureDialog(props: LiteratureDialogProps) {
  const { literature, activeIngredient, species, onUse, onClose } = props;
  // The year is kept as text, and what is typed passes through `onlyDigits` before it is stored.
  const { answer, isLoading, year, setYear, search } = literature;
  // Blanks alone do not count as an ingredient: they disable the search button and bring up the
  // notice that asks for one.
  const hasIngredient = activeIngredient.trim() !== '';
  return (
    <Modal
      open
      size="xl"
      title="Buscar posologia na literatura científica"
      description={`${activeIngredient.trim() || 'sem princípio ativo cadastrado'} · ${species.trim() || 'todas as espécies'}`}
      onClose={onClose}
      footer={
        <Button tone="ghost" onClick={onClose}>
          Fechar
        </Button>
      }
    >
      <search className="literature-search">
        <Input
          label="A partir do ano"
          helper="Trabalhos mais recentes primeiro."
          inputMode="numeric"
          isReplaced
          value={year}
          onChange={({ target }) => setYear(onlyDigits(target.value))}
        />
        <Button
          tone="primary"
          loading={isLoading}
          disabled={!hasIngredient}
          onClick={() => search({ activeIngredient, species })}
        >
          {isLoading ? 'Buscando…' : 'Buscar'}
        </Button>
      </search>
      <SearchNotices literature={literature} hasIngredient={hasIngredient} />
      {answer && answer.hits.length > 0 && (
        <>
          <p className="erp-desc">
            {answer.totalHits} trabalhos no total · mostrando os {answer.hits.length} mais recentes
          </p>
          <ul>
            {answer.hits.map((hit) => (
              <Work key={hit.id} hit={hit} onUse={() => onUse(hit)} />
            ))}
          </ul>
        </>
      )}
    </Modal>
  );
}

/**
 * Shows at most one notice, the first that applies: no ingredient, offline, error, then no hits.
 * The order puts first what the user must settle before a search can work at all. The list of hits
 * is drawn by the dialog from `answer` alone and does not depend on these notices.
 */
function SearchNotices({
  literature,
  hasIngredient,
}: {
  literature: LiteratureSearchState;
  hasIngredient: boolean;
}) {
  const { answer, error, isOffline, isLoading } = literature;
  if (!hasIngredient) {
    return (
      <InlineEmptyState tone="info">
        Cadastre o princípio ativo primeiro: a busca é feita por ele, não pelo nome comercial — é assim que a
        literatura indexa o fármaco.
      </InlineEmptyState>
    );
  }
  if (isOffline) {
    return (
      <InlineEmptyState tone="warning">
        Sem conexão. A busca na literatura é a única função do sistema que precisa de internet — o resto do
        cadastro funciona offline normalmente.
      </InlineEmptyState>
    );
  }
  if (error) return <InlineEmptyState tone="warning">{error}</InlineEmptyState>;
  // Before the first search `answer` is undefined, so the comparison reads undefined !== 0 and
  // nothing is shown. The notice below needs an answer with exactly 0 hits and no search under
  // way; otherwise it would claim "nothing found" too early.
  if (isLoading || answer?.hits.length !== 0) return null;
  return (
    <InlineEmptyState tone="info">
      Nenhum trabalho encontrado. Tente ampliar o ano ou conferir a grafia do princípio ativo — a base indexa
      em inglês.
    </InlineEmptyState>
  );
}

/**
 * Journal and year are joined after empty ones are dropped, so a work without a journal shows its
 * year without a stray separator. If the abstract gave no dose sentences, a note says so and sends
 * the reader to the work itself.
 */
function Work({ hit, onUse }: { hit: LiteratureHit; onUse: () => void }) {
  return (
    <li className="literature-hit">
      <h3>{hit.title}</h3>
      <p className="erp-desc">
        {[hit.journal, hit.year].filter(Boolean).join(' · ')}{' '}
        {hit.isOpenAccess && (
          <Badge size="sm" tone="success">
            Acesso aberto
          </Badge>
        )}
      </p>
      {hit.doseSentences.map((sentence) => (
        <p key={sentence}>{sentence}</p>
      ))}
      {hit.doseSentences.length === 0 && (
        <p className="muted">O resumo não cita dose por peso — abra o trabalho para conferir.</p>
      )}
      <div className="erp-actions">
        <a href={hit.url} target="_blank" rel="noreferrer noopener">
          Abrir o trabalho
        </a>
        <Button size="sm" onClick={onUse}>
          Usar como fonte
        </Button>
      </div>
    </li>
  );
}
