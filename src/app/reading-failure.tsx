import { Button, ErrorState } from '@/ui/index.ts';

interface ReadingFailureProps {
  /** "os clientes" */
  records: string;
  onRetry: () => unknown;
}

/** Stands in a worklist that couldn't be read: an empty one would say that the clinic has no records. */
export function ReadingFailure({ records, onRetry }: ReadingFailureProps) {
  return (
    <ErrorState
      title={`Não foi possível carregar ${records}`}
      description="Os cadastros continuam guardados neste aparelho."
      actions={<Button onClick={onRetry}>Tentar novamente</Button>}
    />
  );
}
