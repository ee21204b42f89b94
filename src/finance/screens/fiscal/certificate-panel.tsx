/*
 * Shows the stored fiscal certificate with its validity and lets the user import or remove one.
 * The certificate on display comes only from the prop, so neither action changes it here; the
 * parent has to pass the new value. The import form keeps the chosen file, the password and the
 * last refusal as its own state. Both actions run through attempt, whose result decides whether a
 * success toast follows.
 */
import { useRef, useState } from 'react';
import { useCurrentMinute } from '@/app/current-minute.ts';
import { attempt } from '@/app/outcomes.ts';
import { notaFiscalUseCases } from '@/container/finance.ts';
import { describeValidity } from '@/finance/model/certificate-validity.ts';
import type { FiscalCertificate } from '@/finance/model/fiscal.ts';
import { formatDateBR } from '@/lib/formats.ts';
import {
  ActionBar,
  Badge,
  Button,
  EmptyState,
  Fact,
  Facts,
  HiddenFileInput,
  Input,
  Section,
  SurfaceCard,
  showToast,
} from '@/ui/index.ts';

const { certificate: certificates } = notaFiscalUseCases;

export function CertificatePanel({ certificate }: { certificate: FiscalCertificate | null }) {
  return (
    <Section
      title="Certificado digital"
      description="Situação do certificado A1 usado para transmissão fiscal."
    >
      <div className="fiscal-certificate">
        <SurfaceCard
          title="Certificado atual"
          description="Metadados e status de validade do certificado armazenado localmente."
        >
          {certificate ? (
            <StoredCertificate {...certificate} />
          ) : (
            <EmptyState
              title="Nenhum certificado importado"
              description="Importe um certificado A1 (.pfx ou .p12) para habilitar emissão fiscal real."
            />
          )}
        </SurfaceCard>
        <CertificateImport hasCertificate={certificate !== null} />
      </div>
    </Section>
  );
}

function StoredCertificate(certificate: FiscalCertificate) {
  // Validity depends on the present time as well as on the record, so the clock comes from a hook
  // and is parsed to milliseconds for describeValidity.
  const validity = describeValidity(certificate, Date.parse(useCurrentMinute()));
  return (
    <Facts>
      <Fact label="Arquivo">{certificate.fileName}</Fact>
      <Fact label="Titular">{certificate.subjectName}</Fact>
      <Fact label="Emitido em">{formatDateBR(certificate.validFrom)}</Fact>
      <Fact label="Validade">{formatDateBR(certificate.validUntil)}</Fact>
      <Fact label="Status">
        <Badge size="sm" tone={validity.tone}>
          {validity.text}
        </Badge>
      </Fact>
    </Facts>
  );
}

function CertificateImport({ hasCertificate }: { hasCertificate: boolean }) {
  const picker = useRef<HTMLInputElement>(null);
  const [file, setFile] = useState<File | null>(null);
  const [password, setPassword] = useState('');
  const [refusal, setRefusal] = useState('');
  // Names the action under way, so that only its own button shows as loading; null means that
  // neither runs.
  const [running, setRunning] = useState<'import' | 'removal' | null>(null);

  async function importFile() {
    // Clears the message of the previous try, which would otherwise stay on display while the new
    // one runs.
    setRefusal('');
    setRunning('import');
    const imported = await attempt(
      () => certificates.importCertificate(file, password),
      'Falha ao importar certificado. Verifique o arquivo e a senha.',
      undefined,
      setRefusal,
    );
    // Comes before the check of the result, so the button stops loading after a failed import too.
    setRunning(null);
    // After a failure the file and the password stay in the form, so the user can correct one and
    // try again. They are cleared only once the import has succeeded.
    if (!imported) return;
    setFile(null);
    setPassword('');
    showToast('Certificado digital importado com sucesso.', 'success');
  }

  async function remove() {
    setRunning('removal');
    // The empty object serves as a truthy result, which the check below needs to tell success from
    // failure. No setRefusal is passed, so the badge by the import form is not used for a failed
    // removal.
    const removed = await attempt(async () => {
      await certificates.clearCertificate();
      return {};
    }, 'Falha ao remover certificado.');
    setRunning(null);
    if (removed) showToast('Certificado removido do dispositivo.', 'success');
  }

  return (
    <div className="fiscal-import">
      <div className="fiscal-import__file">
        <span className="erp-field__label">Arquivo do certificado</span>
        <Button onClick={() => picker.current?.click()}>
          {file?.name ?? 'Escolher arquivo .pfx ou .p12'}
        </Button>
        <HiddenFileInput triggerRef={picker} accept=".pfx,.p12" onChange={setFile} />
      </div>
      <Input
        label="Senha do certificado"
        type="password"
        autoComplete="off"
        value={password}
        onChange={({ target }) => setPassword(target.value)}
      />
      {refusal && <Badge tone="danger">{refusal}</Badge>}
      <ActionBar>
        <Button loading={running === 'import'} onClick={importFile}>
          Importar certificado
        </Button>
        <Button tone="danger" disabled={!hasCertificate} loading={running === 'removal'} onClick={remove}>
          Remover certificado
        </Button>
      </ActionBar>
    </div>
  );
}
