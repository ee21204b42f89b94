/*
 * Assembles the payables page around the single state object from usePayables, which is handed to
 * the indicators, filters, worklist and detail so that they stay in step. Dialogs appear according
 * to that state: settling and creating each carry the input typed so far, and one closeForm serves
 * both. On a phone the page actions go to a foot bar and the detail opens in a modal.
 */
import { Plus, RefreshCw } from 'lucide-react';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { pluralize } from '@/lib/formats.ts';
import {
  Button,
  ConfirmDialog,
  FootBar,
  IconButton,
  Modal,
  Page,
  PageHeader,
  Section,
  SupportingPanel,
  WithSupport,
} from '@/ui/index.ts';
import { NewPayableDialog } from './new-payable-dialog.tsx';
import { PayableTitleDetail } from './payable-title-detail.tsx';
import { PayablesFilterBar } from './payables-filter-bar.tsx';
import { PayablesIndicators } from './payables-indicators.tsx';
import { PayablesWorklist } from './payables-worklist.tsx';
import { SettlePayableDialog } from './settle-payable-dialog.tsx';
import { usePayables } from './use-payables.ts';
import './payables.css';

/**
 * SettlePayableDialog needs a title, so settling alone is not enough to draw it; settling.title
 * must be present too. Both form dialogs are mounted only while needed, so each opening starts a
 * new instance with the typed values it is given. ConfirmDialog is different: it is always
 * rendered, and the props in confirmation.dialog control it.
 */
export function ContasPagarModuleScreen() {
  // Called once here and passed down. A second call in a child would have its own state, and
  // filters set there would not reach the worklist.
  const screen = usePayables();
  // Decides where the actions and the detail go, not which data is used; a change of width leaves
  // the filters and selection in screen untouched.
  const isPhone = useIsPhone();
  // The side panel draws shown and the phone modal draws selected. Closing the modal clears the
  // selection, so the modal must depend on selected: it has to disappear when nothing is selected.
  const { visibleTitles, selected, shown } = screen;
  // Built once for both layouts. The header and the foot bar use it under opposite isPhone
  // conditions, so only one button is on the page.
  const create = (
    <Button tone="primary" icon={<Plus className="icon" />} onClick={screen.create}>
      Novo título manual
    </Button>
  );
  // The number beside the worklist heading counts visibleTitles, so it changes with the filters.
  return (
    <Page>
      <PageHeader
        kicker="Financeiro"
        title="Contas a pagar"
        description="Títulos gerados por importação fiscal ou lançamentos operacionais da clínica."
        actions={
          <>
            <ConnectionBadge />
            {!isPhone && (
              <>
                <Button
                  icon={<RefreshCw className="icon" />}
                  disabled={screen.loading}
                  onClick={screen.reload}
                >
                  Atualizar
                </Button>
                {create}
              </>
            )}
          </>
        }
      />
      <PayablesIndicators screen={screen} />
      <PayablesFilterBar screen={screen} />
      <WithSupport>
        <Section
          title="Fila operacional"
          description="Worklist com leitura rápida, recorte financeiro e baixa direta de compromissos."
          actions={<span>{pluralize(visibleTitles.length, 'título', 'títulos')}</span>}
        >
          <PayablesWorklist screen={screen} />
        </Section>
        {!isPhone && shown && (
          <SupportingPanel>
            <PayableTitleDetail title={shown} screen={screen} />
          </SupportingPanel>
        )}
      </WithSupport>
      {isPhone && (
        <FootBar>
          <IconButton
            icon={<RefreshCw className="icon icon--20" />}
            label="Atualizar"
            onClick={screen.reload}
          />
          {create}
        </FootBar>
      )}
      {isPhone && selected && (
        <Modal open title={selected.supplierName} onClose={() => screen.select(undefined)}>
          <PayableTitleDetail title={selected} screen={screen} />
        </Modal>
      )}
      {screen.settling?.title && (
        <SettlePayableDialog
          title={screen.settling.title}
          typed={screen.settling.typed}
          onClose={screen.closeForm}
        />
      )}
      <ConfirmDialog {...screen.confirmation.dialog} />
      {screen.creating && <NewPayableDialog typed={screen.creating.typed} onClose={screen.closeForm} />}
    </Page>
  );
}
