/*
 * Offers the documents of a visit as menu entries and prints them from the form on the screen.
 * Choosing one opens a browser window if needed, lays the typed form over the visit, looks up who
 * is responsible for it and passes everything to the printing use case. The batch dossier takes a
 * separate path through the batch report, and sharing as PDF is added only on a native platform.
 */
import { Printer } from 'lucide-react';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { attempt } from '@/app/outcomes.ts';
import { usersRepository } from '@/container/index.ts';
import { encounterPrinting } from '@/container/printing.ts';
import { isFinalizedEncounterStatus } from '@/encounters/domain/model/status.ts';
import { layFormOver } from '@/encounters/workspace/model/encounter-form.ts';
import { can } from '@/identity/model/permission-checks.ts';
import type { User } from '@/identity/model/user.ts';
import { isNonBlankText } from '@/lib/values.ts';
import { isNativePlatform } from '@/platform/native/bridge.ts';
import { closeWindowQuietly, openPrintWindow } from '@/platform/printing.ts';
import type { PrintSigner } from '@/printing/model/print-signer.ts';
import { useBatchReport } from '@/printing/widgets/use-batch-report.ts';
import { Menu, type MenuItem, showToast } from '@/ui/index.ts';
import type { OpenEncounter } from '../editor/open-encounter.ts';

const DOCUMENTS = [
  { type: 'clinical', label: 'Ficha Clínica Completa' },
  { type: 'receipt', label: 'Recibo / Cobrança' },
  { type: 'quote', label: 'Orçamento' },
] as const;

/**
 * Derived from the list, so a new entry there also becomes a valid argument of `print`.
 */
type DocumentType = (typeof DOCUMENTS)[number]['type'];

/** Prints the visit as it is on the screen, what isn't saved yet included. */
export function PrintMenu({ open }: { open: OpenEncounter }) {
  const { encounter, form, items, totals } = open;
  const { user } = useCurrentUser();
  const company = useAppField('companyProfile');
  const report = useBatchReport(
    'Não foi possível imprimir o dossiê do lote. Tente novamente pelo financeiro.',
  );
  // Used twice: without it the dossier entry is disabled, and on a finalized visit the whole menu
  // is.
  const mayReprint = can(user, 'atendimentos.doc.reprint');
  const { batchCloseGroupId } = encounter;

  async function print(type: DocumentType, mode: 'print' | 'share-pdf' = 'print') {
    // Before anything is read: browsers block a window that opens long after the click.
    const printWindow = mode === 'print' && !isNativePlatform() ? openPrintWindow() : null;
    // On a native platform no window is opened and null is expected. In a browser, where only
    // 'print' is offered, null means the window was refused.
    if (!printWindow && !isNativePlatform()) {
      showToast('Pop-up bloqueado. Permita pop-ups para imprimir o atendimento.', 'warning');
      return;
    }
    const printed = layFormOver(encounter, { opened: form.opened, typed: form.form }).encounter;
    const done = await attempt(async () => {
      const responsible = await usersRepository.getById(printed.responsibleUserId.trim());
      // An inactive user, or one with a blank `crmv`, is left out as the vet; the document is
      // still printed, with `printedBy` naming the current user.
      const isVet = responsible?.isActive && isNonBlankText(responsible.crmv);
      const input = {
        encounter: printed,
        items,
        company,
        kmRate: totals.effectiveKmRate,
        type,
        printedBy: user ? toSigner(user) : undefined,
        responsibleVet: isVet ? toSigner(responsible) : undefined,
      };
      await encounterPrinting.orchestrateEncounterPrint(input, printWindow, mode);
      // Gives `attempt` a truthy result, so that `done` tells success from failure below.
      return {};
    }, 'Não foi possível gerar a impressão do atendimento.');
    // The window was opened before the data was read, so after a failure it would be left standing
    // without a document.
    if (!done) closeWindowQuietly(printWindow);
  }

  const entries: MenuItem[] = DOCUMENTS.map(({ type, label }) => ({ label, onSelect: () => print(type) }));
  if (batchCloseGroupId) {
    entries.push({
      label: 'Dossiê do Lote',
      disabled: !mayReprint || report.isPrinting,
      onSelect: () => report.print(batchCloseGroupId),
    });
  }
  if (isNativePlatform()) {
    const shared = DOCUMENTS.map(({ type, label }) => ({
      label: `Compartilhar PDF: ${label}`,
      onSelect: () => print(type, 'share-pdf'),
    }));
    // On a native platform the three documents thus appear twice, once to print and once to share.
    entries.push(...shared);
  }
  return (
    <Menu
      label="Opções de impressão"
      icon={<Printer className="icon" />}
      caption="Imprimir"
      disabled={isFinalizedEncounterStatus(encounter.status) && !mayReprint}
      items={entries}
    />
  );
}

function toSigner({
  id,
  fullName,
  crmv,
  signature,
}: Pick<User, 'id' | 'fullName' | 'crmv'> & Pick<PrintSigner, 'signature'>): PrintSigner {
  return { userId: id, fullName, crmv, signature };
}
