import { Plus, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, FootBar, IconButton, Page, PageHeader, type PageHeaderProps } from '@/ui/index.ts';
import { useIsPhone } from './window-width.ts';
import './pages.css';

interface WorklistPageProps extends Omit<PageHeaderProps, 'actions'> {
  /** "Novo cliente" */
  createLabel: string;
  onCreate: () => unknown;
  onReload: () => unknown;
  /** Where "Atualizar lista" alone doesn't say which. */
  reloadName?: string;
  children: ReactNode;
}

/** The list of a module, from which its records are opened. On a phone its actions lie where the thumb is. */
export function WorklistPage(props: WorklistPageProps) {
  const { createLabel, onCreate, onReload, reloadName = 'Atualizar lista', children, ...header } = props;
  const isPhone = useIsPhone();
  const create = (
    <Button tone="primary" icon={<Plus className="icon" />} onClick={onCreate}>
      {createLabel}
    </Button>
  );
  if (isPhone) {
    return (
      <Page>
        <PageHeader {...header} />
        {children}
        <FootBar>
          <IconButton icon={<RefreshCw className="icon icon--20" />} label={reloadName} onClick={onReload} />
          {create}
        </FootBar>
      </Page>
    );
  }
  return (
    <Page>
      <PageHeader
        {...header}
        actions={
          <>
            <Button
              tone="ghost"
              icon={<RefreshCw className="icon" />}
              aria-label={reloadName}
              onClick={onReload}
            >
              Atualizar lista
            </Button>
            {create}
          </>
        }
      />
      {children}
    </Page>
  );
}
