/*
 * Shows the administration page for backups: storage status, a card to export, a card to restore,
 * and advice. One state object from useBackupState drives it all and is handed to the cards and
 * the restore dialogs, so work started in one card also blocks the other. Its phase decides what
 * is disabled, which button shows progress and whether an error appears. Permissions are checked
 * separately for exporting, restoring and the legacy migration panel.
 */
import { FolderOpen, RefreshCw, Save, Share2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { ConnectionBadge } from '@/app/connection-badge.tsx';
import { can } from '@/identity/model/permission-checks.ts';
import {
  ActionBar,
  Button,
  ErrorState,
  HiddenFileInput,
  InlineEmptyState,
  Page,
  PageHeader,
  Section,
} from '@/ui/index.ts';
import { LegacyMigrationPanel } from '../legacy-plans/legacy-migration-panel.tsx';
import { ExportDialog } from './export-dialog.tsx';
import { RestoreDialogs } from './restore-dialogs.tsx';
import { StorageStatus } from './storage-status.tsx';
import { type BackupScreenState, useBackupState } from './use-backup-state.ts';
import './backup.css';

/**
 * Each sentence is also its React key, so no two may be the same.
 */
const GOOD_PRACTICES = [
  'Realize backups antes de qualquer atualização do sistema.',
  'Mantenha pelo menos os 3 backups mais recentes.',
  'Salve o arquivo em local externo ao dispositivo (nuvem ou HD externo).',
  'Guarde a senha do backup em cofre seguro; sem ela o restore do arquivo atual não será possível.',
  'Verifique periodicamente se o armazenamento persistente está ativado.',
  'Nunca compartilhe arquivos ou senhas de backup — eles protegem dados clínicos e operacionais sensíveis.',
];
/**
 * Phases in which no other work may be started. A new phase of running work has to be added here,
 * or the buttons stay enabled during it. Typed as plain strings so that includes accepts any
 * phase.
 */
const BUSY_PHASES: readonly string[] = ['exporting', 'reading_file', 'validating', 'restoring'];

/**
 * Calls useBackupState once and passes the result down. The cards must share that object: with a
 * state of its own, a card wouldn't learn that the other is at work.
 */
export function BackupModuleScreen() {
  const backup = useBackupState();
  const { user } = useCurrentUser();
  const { state, reloadCounts } = backup;
  const isBusy = BUSY_PHASES.includes(state.phase);
  // Also disabled while the counts load, which is no phase and so isn't covered by isBusy.
  const reload = (
    <Button
      tone="ghost"
      icon={<RefreshCw className="icon" />}
      disabled={isBusy || state.countsLoading}
      onClick={reloadCounts}
    >
      Atualizar
    </Button>
  );
  // The error box stays away while a protected file waits for its password, because the unlock
  // dialog shows the same message itself. RestoreDialogs is always rendered and decides on its own
  // whether there is something to ask.
  return (
    <Page>
      <PageHeader
        kicker="Administração"
        title="Backup & Restauração"
        description="Proteja os dados do sistema. Exporte um backup completo ou restaure a partir de um arquivo anterior."
        actions={
          <>
            <ConnectionBadge />
            {reload}
          </>
        }
      />
      {state.phase === 'error' && !state.pendingProtected && (
        <ErrorState
          title="Falha na rotina de backup"
          description={state.errorMessage}
          actions={
            <Button disabled={state.countsLoading} onClick={reloadCounts}>
              Revisar armazenamento
            </Button>
          }
        />
      )}
      <StorageStatus {...state} />
      <div className="backup-acts">
        <ExportCard backup={backup} isBusy={isBusy} />
        <RestoreCard backup={backup} isBusy={isBusy} />
      </div>
      {can(user, 'backup.migration.execute') && <LegacyMigrationPanel />}
      <Section title="Boas práticas">
        <ul className="backup-practices">
          {GOOD_PRACTICES.map((practice) => (
            <li key={practice}>{practice}</li>
          ))}
        </ul>
      </Section>
      <RestoreDialogs backup={backup} />
    </Page>
  );
}

interface CardProps {
  backup: BackupScreenState;
  /**
   * True for work of either card, so a running export disables the choice of a file to restore as
   * well.
   */
  isBusy: boolean;
}

/**
 * Goes through two stages. At first the button opens the password dialog; once the state holds an
 * exported file, a button that hands over that file takes its place. Stores that couldn't be read
 * are named above the button, so that nobody takes the backup for complete.
 */
function ExportCard({ backup, isBusy }: CardProps) {
  const { user } = useCurrentUser();
  const [isOpen, setIsOpen] = useState(false);
  const { phase, exported, unreadable } = backup.state;
  // Narrower than isBusy: only an export shows progress here, while a restore merely disables the
  // button.
  const isExporting = phase === 'exporting';
  const mayExport = can(user, 'backup.record.export');

  async function exportBackup(passphrase: string) {
    // The dialog closes only after a successful export. Otherwise it stays open and keeps the
    // password typed into it for another try.
    if (await backup.handleExport(passphrase)) setIsOpen(false);
  }

  return (
    <Section
      title="Exportar backup"
      description="Gera um arquivo JSON criptografado com todos os dados do sistema. A senha será exigida no restore."
    >
      <p>
        O arquivo inclui: clientes, animais, atendimentos, vacinas, financeiro, catálogo, configurações e
        infraestrutura operacional. O payload é criptografado localmente antes do download e as sessões ativas
        não entram no backup.
      </p>
      {unreadable.length > 0 && (
        <InlineEmptyState tone="warning">
          Ficaram fora do backup, por não poderem ser lidos: {unreadable.join(', ')}
        </InlineEmptyState>
      )}
      <ActionBar>
        {exported ? (
          <Button
            tone="primary"
            size="lg"
            icon={<Share2 className="icon" />}
            onClick={() => backup.handOver(exported)}
          >
            Salvar arquivo do backup
          </Button>
        ) : (
          <Button
            tone="primary"
            size="lg"
            icon={<Save className="icon" />}
            disabled={isBusy || !mayExport}
            loading={isExporting}
            onClick={() => setIsOpen(true)}
          >
            {isExporting ? 'Gerando backup...' : 'Exportar backup completo'}
          </Button>
        )}
      </ActionBar>
      {!mayExport && <InlineEmptyState>Exportação bloqueada por permissão do perfil atual.</InlineEmptyState>}
      {isOpen && (
        <ExportDialog isExporting={isExporting} onExport={exportBackup} onClose={() => setIsOpen(false)} />
      )}
    </Section>
  );
}

/**
 * Only picks the file and passes it on; the questions about password, losses and confirmation come
 * from RestoreDialogs.
 */
function RestoreCard({ backup, isBusy }: CardProps) {
  const { user } = useCurrentUser();
  // Reaches the hidden file input, so that an ordinary button can open the system's file picker.
  const picker = useRef<HTMLInputElement>(null);
  const { phase } = backup.state;
  // Reading and validating look like one step to the user. The restoring phase is left out: it
  // disables the button through isBusy but shows no reading label.
  const isReading = phase === 'reading_file' || phase === 'validating';
  // Checked in two places below: it disables the button, and it stops a chosen file from being
  // handed on, should the input change without the button.
  const mayRestore = can(user, 'backup.record.restore');
  return (
    <Section
      title="Restaurar backup"
      description="Selecione um arquivo de backup gerado por este sistema. Backups atuais exigem a senha definida na exportação."
    >
      <p>
        <strong>Atenção:</strong> a restauração apaga todos os dados atuais e os substitui pelos dados do
        arquivo selecionado. Esta operação é <strong>irreversível</strong>. Gere um backup antes de
        prosseguir.
      </p>
      <ActionBar>
        <Button
          size="lg"
          icon={<FolderOpen className="icon" />}
          disabled={isBusy || !mayRestore}
          loading={isReading}
          onClick={() => picker.current?.click()}
        >
          {isReading ? 'Lendo arquivo...' : 'Escolher arquivo de backup'}
        </Button>
      </ActionBar>
      <HiddenFileInput
        triggerRef={picker}
        accept=".json,application/json"
        onChange={(file) => mayRestore && backup.handleFileSelected(file)}
      />
      {!mayRestore && (
        <InlineEmptyState>Restauração bloqueada por permissão do perfil atual.</InlineEmptyState>
      )}
    </Section>
  );
}
