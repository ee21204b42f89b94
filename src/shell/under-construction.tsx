/*
 * Renders a fixed placeholder for parts of the application that can't be used yet.
 */
import { Construction } from 'lucide-react';
import { EmptyState } from '@/ui/index.ts';

export function UnderConstruction() {
  return (
    <EmptyState
      icon={<Construction className="icon" />}
      title="Em construção"
      description="Esta parte do sistema chega em uma próxima versão."
    />
  );
}
