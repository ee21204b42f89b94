/*
 * Shows one fiscal note in full together with the operations its status allows. The note comes
 * from the caller, while the service text is read separately by note id. Transmitting starts at
 * once from the button, whereas cancelling only records the note on the screen object, which opens
 * a dialog. Both depend on the certificate password, which is kept on that same object.
 */
import { useCallback } from 'react';
import { useLiveQuery } from '@/app/live-query.ts';
import { notasFiscaisItemsRepository } from '@/container/index.ts';
import type { NotaFiscal } from '@/finance/model/fiscal.ts';
import { formatFiscalRate } from '@/finance/model/fiscal-config-form.ts';
import { formatMonth, nameNote } from '@/finance/model/nota-fiscal-list.ts';
import { canTransmitNote } from '@/finance/model/nota-fiscal-rules.ts';
import { formatCurrencyBRL, formatDateBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import {
  ActionBar,
  Badge,
  Button,
  EmptyState,
  Fact,
  Facts,
  InlineEmptyState,
  Input,
  SurfaceCard,
} from '@/ui/index.ts';
import { NoteStatus } from './invoices-table.tsx';
import type { Invoices } from './use-invoices.ts';

/**
 * The Transmitir button is enabled by canTransmitNote, and Cancelar only by the status
 * 'authorized'. The loading mark compares busyId with this note's id, so a request running for
 * another note does not show here. The warning about a pending transmission is hidden while this
 * note is being sent, since it would contradict the running request.
 */
export function InvoiceDetail({ nota, screen }: { nota: NotaFiscal | undefined; screen: Invoices }) {
  // Reached when there is no note to fall back on, for instance with an empty list. Everything
  // below may rely on nota being present.
  if (!nota) {
    return (
      <EmptyState
        title="Selecione uma nota fiscal"
        description="Ao selecionar uma nota, o detalhe operacional será exibido aqui."
      />
    );
  }
  // Empty protocol, verification code, number and remarks show the missing-value mark, because ||
  // also catches an empty string. The reasons for cancellation and rejection are left out entirely
  // when empty.
  return (
    <div className="fiscal-detail">
      <SurfaceCard title={`Detalhe ${nameNote(nota)}`} description={nota.clientName}>
        <Facts>
          <Fact label="Status">
            <NoteStatus {...nota} />
          </Fact>
          <Fact label="Vínculo financeiro">Cobrança vinculada ao módulo financeiro</Fact>
          <Fact label="Competência">{formatMonth(nota.competencia) || MISSING_VALUE}</Fact>
          <Fact label="Emissão">{formatDateBR(nota.dataEmissao)}</Fact>
          <Fact label="Valor líquido">{formatCurrencyBRL(nota.valorLiquido)}</Fact>
          <Fact label="Protocolo">{nota.protocolo || MISSING_VALUE}</Fact>
          <Fact label="Código de verificação">{nota.codigoVerificacao || MISSING_VALUE}</Fact>
          <Fact label="NFS-e">{nota.nfseNumero || MISSING_VALUE}</Fact>
          <Fact label="Alíquota ISS">{`${formatFiscalRate(nota.aliquotaIss)}%`}</Fact>
          <Fact label="Discriminação">
            <ServiceText notaId={nota.id} />
          </Fact>
          <Fact label="Observações">{nota.observacoes || MISSING_VALUE}</Fact>
          {nota.motivoCancelamento && <Fact label="Motivo do cancelamento">{nota.motivoCancelamento}</Fact>}
        </Facts>
        {nota.motivoRejeicao && <Badge tone="danger">{nota.motivoRejeicao}</Badge>}
      </SurfaceCard>
      <SurfaceCard
        title="Ações fiscais"
        description="Operações disponíveis conforme o status atual da nota."
        footer={
          <ActionBar>
            <Button
              tone="primary"
              disabled={!canTransmitNote(nota)}
              loading={screen.busyId === nota.id}
              onClick={() => screen.transmit(nota)}
            >
              Transmitir
            </Button>
            <Button
              tone="danger"
              disabled={nota.status !== 'authorized'}
              onClick={() => screen.setCancelling(nota)}
            >
              Cancelar
            </Button>
          </ActionBar>
        }
      >
        {nota.status === 'pending_transmission' && screen.busyId !== nota.id && (
          <InlineEmptyState tone="warning">
            Esta nota não é enviada sozinha: sem a senha do certificado, que não fica guardada, nada sai
            daqui. Transmita-a de novo quando houver internet.
          </InlineEmptyState>
        )}
        <CertificatePasswordField screen={screen} />
      </SurfaceCard>
    </div>
  );
}

/** What the municipality gets to read, to be checked before it is sent. */
function ServiceText({ notaId }: { notaId: string }) {
  // The query function changes only when notaId does. An inline function would be new on every
  // render and look like a different query each time; without the dependency, the text of the
  // previous note would continue to be read.
  const readItems = useCallback(() => notasFiscaisItemsRepository.listByNota(notaId), [notaId]);
  // Until the first result arrives, result is undefined and the empty list stands in, so the
  // missing-value mark is shown rather than an error.
  const { result: items = [] } = useLiveQuery(readItems);
  // A note may have several items, and their descriptions are joined into one text.
  return joinPresent(items.map(({ discriminacao }) => discriminacao)) || MISSING_VALUE;
}

/**
 * Holds no state of its own: the value is read from and written to the screen object. Wherever
 * this field is drawn with the same screen, it shows the same password, and the clearing after a
 * request empties it.
 */
export function CertificatePasswordField({ screen }: { screen: Invoices }) {
  return (
    <Input
      label="Senha do certificado"
      type="password"
      // Or the browser would offer to keep it.
      autoComplete="off"
      placeholder="Obrigatória para transmitir ou cancelar"
      value={screen.certificatePassword}
      onChange={({ target }) => screen.setCertificatePassword(target.value)}
    />
  );
}
