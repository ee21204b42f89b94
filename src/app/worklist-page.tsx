import { Plus, RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  Button,
  FootBar,
  IconButton,
  Menu,
  type MenuItem,
  Page,
  PageHeader,
  type PageHeaderProps,
  Section,
} from '@/ui/index.ts';
import { useIsPhone } from './window-width.ts';
import './pages.css';

interface WorklistPageProps extends Omit<PageHeaderProps, 'actions'> {
  /** "Novo cliente" */
  createLabel: string;
  onCreate: () => unknown;
  onReload?: () => unknown;
  /** What is seldom done here; on a phone it lies in a menu. */
  further?: readonly MenuItem[];
  /** Stands before the actions. */
  state?: ReactNode;
  /** Where "Atualizar lista" alone doesn't say which. */
  reloadName?: string;
  /** Figures, search and filters. */
  tools: ReactNode;
  listDescription?: string;
  /** "12 clientes listados" */
  listed: ReactNode;
  /** The `DataTable`. */
  children: ReactNode;
}

/** The list of a module, from which its records are opened. On a phone its actions lie where the thumb is. */
export function WorklistPage(props: WorklistPageProps) {
  const { createLabel, onCreate, onReload, reloadName = 'Atualizar lista', further = [], ...page } = props;
  const { state, tools, listDescription, listed, children, ...header } = page;
  const isPhone = useIsPhone();
  const createAction = { icon: <Plus className="icon" />, onClick: onCreate, children: createLabel };
  return (
    <Page>
      <PageHeader
        {...header}
        actions={
          !isPhone && (
            <>
              {state}
              {further.map(({ label, onSelect }) => (
                <Button key={label} tone="ghost" onClick={onSelect}>
                  {label}
                </Button>
              ))}
              {onReload && (
                <Button
                  tone="ghost"
                  icon={<RefreshCw className="icon" />}
                  aria-label={reloadName}
                  onClick={onReload}
                >
                  Atualizar lista
                </Button>
              )}
              <Button tone="primary" {...createAction} />
            </>
          )
        }
      />
      {tools}
      <Section
        className="erp-worklist"
        title="Fila operacional"
        description={listDescription}
        actions={
          <>
            <span>{listed}</span>
            {!isPhone && <Button size="sm" {...createAction} />}
          </>
        }
      >
        {children}
      </Section>
      {isPhone && (
        <FootBar>
          {onReload && (
            <IconButton
              icon={<RefreshCw className="icon icon--20" />}
              label={reloadName}
              onClick={onReload}
            />
          )}
          {further.length > 0 && <Menu label="Mais ações" items={further} />}
          <Button tone="primary" {...createAction} />
        </FootBar>
      )}
    </Page>
  );
}
