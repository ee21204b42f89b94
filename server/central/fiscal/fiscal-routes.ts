/*
 * Takes in clinics' certificates, numbers their notes and cancels them. The certificate comes
 * first: inspection saves its file under the content hash and notes that hash under the CNPJ.
 * Transmission and cancellation open the file again with the password that each request brings, so
 * no password is stored here. Issued notes stay in the journal's table under the identifier that
 * the device gave them, which lets a repeated request find its earlier result.
 */
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { asPlainObject, type PlainObject, readStringField } from '@/lib/values.ts';
import type { Central } from '../central.ts';
import { Refusal, type Routes, readForm, readJson } from '../http.ts';
import type { Table } from '../journal/table.ts';
import { readUpload } from '../uploads.ts';
import { openCertificate } from './certificate.ts';

/**
 * Stored under the note's identifier. Cancelling changes `isCancelled` alone; `chargeId` is empty
 * for a note without a charge.
 */
interface Invoice {
  cnpj: string;
  chargeId: string;
  isCancelled: boolean;
  number: string;
  verificationCode: string;
  protocol: string;
  /**
   * Drawn when the note is issued, so a cancellation sent twice gets the same protocol both times.
   */
  cancellationProtocol: string;
}

interface Fiscal {
  central: Central;
  /** The file's content hash by CNPJ. */
  certificates: Table<string>;
  invoices: Table<Invoice>;
}

/** No city hall is asked: the notes get their numbers here and are worth nothing outside. */
export function fiscalRoutes(central: Central): Routes {
  const fiscal: Fiscal = {
    central,
    certificates: central.journal.table('certificates'),
    invoices: central.journal.table('invoices'),
  };
  return {
    'POST /fiscal/certificate/inspect': async (request) => inspect(fiscal, await readForm(request)),
    'POST /fiscal/nfse/transmit': async (request) => transmit(fiscal, await readJson(request)),
    'POST /fiscal/nfse/cancel': async (request) => cancel(fiscal, await readJson(request)),
  };
}

async function inspect({ central, certificates }: Fiscal, form: FormData) {
  const file = await readUpload(form);
  // Opening the file is also the test of the password: nothing is stored until it succeeds. A
  // later certificate of the same CNPJ takes the earlier one's place.
  const certificate = openCertificate(file.content, String(form.get('password') ?? ''));
  if (typeof certificate === 'string') throw new Refusal(certificate, 422);
  await central.folder.saveFile(file.contentHash, file.content);
  certificates.put(certificate.cnpj, file.contentHash);
  return certificate;
}

async function transmit(fiscal: Fiscal, body: PlainObject) {
  const { central, invoices } = fiscal;
  const note = asPlainObject(body['nota']);
  const noteId = readStringField(note, 'id');
  const chargeId = readStringField(note, 'chargeId');
  const companyCnpj = onlyDigits(readStringField(asPlainObject(body['company']), 'cnpj'));
  // Status 200 lets the device show the text as it stands; `retryable: false` tells it that
  // sending the same note again won't help.
  if (!noteId || !companyCnpj) {
    throw new Refusal('Informe o CNPJ no perfil da empresa.', 200, { retryable: false });
  }
  // A note that already has its number is checked against the CNPJ it was issued for, whatever
  // company the request names now.
  await checkPassword(fiscal, invoices.get(noteId)?.cnpj ?? companyCnpj, body);

  // From here to `put` there must be no `await`: two requests could otherwise both see four
  // invoices and both take number 5, or both pass this check for one charge.
  refuseSecondInvoice(invoices, { noteId, chargeId, companyCnpj });
  // A note sent again after a lost reply keeps its number.
  const invoice = invoices.get(noteId) ?? {
    cnpj: companyCnpj,
    chargeId,
    isCancelled: false,
    number: String(invoices.size + 1),
    verificationCode: central.newId().slice(0, 8).toUpperCase(),
    protocol: central.newId(),
    cancellationProtocol: central.newId(),
  };
  invoices.put(noteId, invoice);
  const { number, verificationCode, protocol } = invoice;
  return {
    success: true,
    protocolo: protocol,
    codigoVerificacao: verificationCode,
    nfseNumero: number,
    xmlAutorizacao: `<Nfse semValorFiscal="true"><Numero>${number}</Numero></Nfse>`,
  };
}

/** Two devices that haven't heard of each other each send one. */
function refuseSecondInvoice(
  invoices: Table<Invoice>,
  { noteId, chargeId, companyCnpj }: Record<'noteId' | 'chargeId' | 'companyCnpj', string>,
): void {
  // The note's own entry doesn't count, or sending it again would be refused. A cancelled invoice
  // doesn't count either, which frees its charge for a new note.
  const [standing] = [...invoices.entries()].flatMap(([id, invoice]) =>
    id !== noteId && invoice.chargeId === chargeId && invoice.cnpj === companyCnpj && !invoice.isCancelled
      ? invoice.number
      : [],
  );
  // Without a charge there is nothing to invoice twice: two such notes of one company would
  // otherwise match each other by their empty `chargeId`.
  if (chargeId && standing)
    throw new Refusal(`Esta cobrança já tem a NFS-e ${standing}, emitida em outro aparelho.`, 200, {
      retryable: false,
    });
}

/**
 * The number and the verification code must both match what transmission answered. An unknown note
 * gets the same refusal as a wrong code.
 */
async function cancel(fiscal: Fiscal, body: PlainObject) {
  const noteId = readStringField(body, 'notaFiscalId');
  const invoice = fiscal.invoices.get(noteId);
  if (
    !invoice ||
    invoice.number !== body['nfseNumero'] ||
    invoice.verificationCode !== body['codigoVerificacao']
  ) {
    throw new Refusal('Número ou código de verificação não confere com a nota transmitida.');
  }
  await checkPassword(fiscal, invoice.cnpj, body);
  fiscal.invoices.put(noteId, { ...invoice, isCancelled: true });
  return { success: true, protocolo: invoice.cancellationProtocol };
}

/**
 * Succeeds silently or throws. The text that inspection sends with status 422 goes out here with
 * 200, as a final answer about the note.
 */
async function checkPassword({ central, certificates }: Fiscal, cnpj: string, body: PlainObject) {
  const file = await central.folder.readFile(certificates.get(cnpj) ?? '');
  const certificate = file
    ? openCertificate(file, readStringField(body, 'certificatePassword'))
    : 'Certificado digital não encontrado no servidor: importe-o de novo.';
  if (typeof certificate === 'string') throw new Refusal(certificate, 200, { retryable: false });
}
