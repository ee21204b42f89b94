/*
 * Renders the feedback kept with the entry in one of two shapes. A danger text becomes an error
 * state, cut into a list when it tells of several lines; other tones give a short message with its
 * notes folded away.
 */
import { ErrorState, InlineEmptyState } from '@/ui/index.ts';
import type { EntryFeedback } from './entry-work.ts';

/**
 * Matched against the wording of the message: if that wording changes, the title falls back to the
 * general failure.
 */
const OPEN_LINES =
  /exige lote|exige validade|Todos os itens precisam estar resolvidos antes da finalização\./;
/**
 * A lookahead consumes nothing, so "Linha 1 — a Linha 2 — b" splits into two pieces that both keep
 * their heading.
 */
const START_OF_LINE = /(?=Linha \d+\s—)/;

/** What came of the last step; what still blocks the invoice stands line by line. */
export function EntryAlert({ tone, text, notes = [] }: EntryFeedback) {
  if (tone === 'danger') {
    const pieces = text
      .split(START_OF_LINE)
      .map((piece) => piece.trim())
      .filter(Boolean);
    return (
      <ErrorState
        title={OPEN_LINES.test(text) ? 'Pendências para finalização' : 'Falha na entrada de compras'}
        description={pieces.length > 1 ? undefined : text}
      >
        {pieces.length > 1 && <MessageList messages={pieces} />}
      </ErrorState>
    );
  }
  return (
    <div role={tone === 'warning' ? 'alert' : 'status'} className="invoice-said">
      <InlineEmptyState tone={tone}>{text}</InlineEmptyState>
      {notes.length > 0 && (
        <details>
          <summary>{notes.length === 1 ? '1 aviso' : `${notes.length} avisos`}</summary>
          <MessageList messages={notes} />
        </details>
      )}
    </div>
  );
}

function MessageList({ messages }: { messages: readonly string[] }) {
  return (
    <ul className="invoice-messages">
      {messages.map((message) => (
        <li key={message}>{message}</li>
      ))}
    </ul>
  );
}
