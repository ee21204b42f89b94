/*
 * Puts the fiscal module on one page: counts, settings, certificate, the list of notes and the
 * detail of one note. Notes, filters, dialogs and the certificate password all live in the object
 * returned by useInvoices, which is passed down whole so that the children share one state.
 * Settings come from a separate live query and are drawn once it has a result. The phone layout
 * moves the page actions to a foot bar and the detail into a modal.
 */
import { Plus, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { ReadingFailure } from '@/app/reading-failure.tsx';
import { useIsPhone } from '@/app/window-width.ts';
import { fiscalConfigRepository } from '@/container/index.ts';
import {
  Button,
  FigureRow,
  FootBar,
  IconButton,
  Modal,
  Page,
  PageHeader,
  Section,
  SupportingPanel,
  WithSupport,
} from '@/ui/index.ts';
import { CancelInvoiceDialog } from './cancel-invoice-dialog.tsx';
import { CertificatePanel } from './certificate-panel.tsx';
import { DraftInvoiceDialog } from './draft-invoice-dialog.tsx';
import { FiscalConfigPanel } from './fiscal-config-panel.tsx';
import { InvoiceDetail } from './invoice-detail.tsx';
import { InvoicesTable } from './invoices-table.tsx';
import { useInvoices } from './use-invoices.ts';
import './fiscal.css';

/**
 * Defined outside the component so that the query gets the same function on every render. The two
 * reads run one after the other and form a single result: if either rejects, neither value is
 * delivered.
 */
const readSettings = async () => ({
  config: await fiscalConfigRepository.getConfig(),
  certificate: await fiscalConfigRepository.getCertificate(),
});

/**
 * The screen object must come from this single useInvoices call. A child calling the hook itself
 * would get its own filters, selection and password, out of step with the rest of the page.
 */
export function FiscalModuleScreen() {
  const screen = useInvoices();
  const settings = useLiveQuery(readSettings);
  // Serves only as the React key of FiscalConfigPanel. Going from 0 to 1 makes React discard the
  // mounted panel and build a new one from the config currently held.
  const [reloads, setReloads] = useState(0);
  const isPhone = useIsPhone();
  // selected falls back to a first note when nothing was picked, which suits the side panel.
  // chosen has no fallback, so the phone modal opens only after an explicit choice rather than on
  // arrival.
  const { counts, selected, chosen, cancelling } = screen;
  const reload = () => {
    // The settings show what is stored; what was typed into them goes.
    setReloads(reloads + 1);
    return screen.reload();
  };
  // One element used in two places: the page header on wide screens and the foot bar on a phone.
  // The isPhone tests exclude each other, so it appears once.
  const create = (
    <Button tone="primary" icon={<Plus className="icon" />} onClick={screen.draft}>
      Nova NFS-e
    </Button>
  );
  return (
    <Page>
      <PageHeader
        kicker="Financeiro / Fiscal"
        title="Fiscal"
        description="Configuração fiscal, certificado digital e operação completa de emissão, transmissão e cancelamento."
        actions={
          !isPhone && (
            <>
              <Button icon={<RefreshCw className="icon" />} onClick={reload}>
                Atualizar
              </Button>
              {create}
            </>
          )
        }
      />
      <Section title="Visão operacional" description="Indicadores rápidos do módulo fiscal.">
        <FigureRow
          figures={[
            { id: 'total', label: 'Total de notas', value: counts.total },
            { id: 'pending', label: 'Pendentes', value: counts.pending, tone: 'warning' },
            { id: 'authorized', label: 'Autorizadas', value: counts.authorized, tone: 'success' },
            { id: 'rejected', label: 'Rejeitadas', value: counts.rejected, tone: 'danger' },
          ]}
        />
      </Section>
      {settings.hasFailed && <ReadingFailure records="as configurações fiscais" onRetry={settings.reload} />}
      {settings.result && (
        <>
          <FiscalConfigPanel key={reloads} stored={settings.result.config} />
          <CertificatePanel certificate={settings.result.certificate} />
        </>
      )}
      <WithSupport>
        <Section
          title="Notas fiscais"
          description="Lista operacional, filtros e detalhe da nota selecionada."
        >
          <InvoicesTable screen={screen} />
        </Section>
        {!isPhone && (
          <SupportingPanel>
            <InvoiceDetail nota={selected} screen={screen} />
          </SupportingPanel>
        )}
      </WithSupport>
      {isPhone && (
        <FootBar>
          <IconButton icon={<RefreshCw className="icon icon--20" />} label="Atualizar" onClick={reload} />
          {create}
        </FootBar>
      )}
      {isPhone && chosen && (
        <Modal
          open
          title="Nota fiscal"
          closeOnOutsideClick={false}
          onClose={() => {
            // The password is held by the screen, not by the modal, so closing would not drop it.
            // Without this line, a password typed for one note would still be filled in when the
            // next one is opened.
            screen.setCertificatePassword('');
            // Clearing the selection makes chosen undefined, which is what removes the modal.
            screen.select(undefined);
          }}
        >
          <InvoiceDetail nota={chosen} screen={screen} />
        </Modal>
      )}
      {screen.drafting && (
        <DraftInvoiceDialog
          screen={screen}
          config={settings.result?.config ?? null}
          typed={screen.drafting.typed}
        />
      )}
      {cancelling && <CancelInvoiceDialog nota={cancelling} screen={screen} />}
    </Page>
  );
}
