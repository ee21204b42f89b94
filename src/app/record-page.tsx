import { ArrowLeft } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import {
  Button,
  ListAndRecord,
  Page,
  PageHeader,
  type PageHeaderProps,
  runAfterTwoFrames,
} from '@/ui/index.ts';
import { useBackButton } from './back-button.ts';
import { useHasRoomForBoth } from './window-width.ts';
import './pages.css';

interface RecordPageProps extends Omit<PageHeaderProps, 'actions'> {
  onBack: () => unknown;
  /** The worklist, for windows with room for both. */
  list: ReactNode;
  /** The `RecordDetail`. */
  children: ReactNode;
}

/** An open record in the place of its worklist, or beside it. */
export function RecordPage({ onBack, list, children, ...header }: RecordPageProps) {
  const hasRoomForBoth = useHasRoomForBoth();
  useBackButton(onBack);
  return (
    <Page className="erp-record-page">
      <PageHeader
        {...header}
        actions={
          <Button icon={<ArrowLeft className="icon" />} onClick={onBack}>
            Voltar lista
          </Button>
        }
      />
      <ListAndRecord list={hasRoomForBoth && <ShownList>{list}</ShownList>}>{children}</ListAndRecord>
    </Page>
  );
}

/** Has the open record in sight; what the user scrolls to later stays. */
function ShownList({ children }: { children: ReactNode }) {
  useEffect(() => {
    runAfterTwoFrames(() => {
      document.querySelector('.erp-rail [aria-current]')?.scrollIntoView({ block: 'nearest' });
    });
  }, []);
  return children;
}
