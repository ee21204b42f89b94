import { PassThrough } from 'node:stream';
import { createSecureContext, TLSSocket } from 'node:tls';
import { firstNonBlankText } from '@/lib/values.ts';

/** What a clinic sees of its A1 certificate. */
export interface CertificateDescription {
  cnpj: string;
  subjectName: string;
  issuerName: string;
  serialNumber: string;
  validFrom: string;
  validUntil: string;
  thumbprint: string;
}

/** Opens the PKCS#12 file with its password; a text says why that failed. */
export function openCertificate(pfx: Uint8Array, passphrase: string): CertificateDescription | string {
  try {
    const secureContext = createSecureContext({ pfx: Buffer.from(pfx), passphrase });
    // Node hands out a PKCS#12 file's certificate only through a connection; this one leads nowhere.
    const socket = new TLSSocket(new PassThrough(), { isServer: true, secureContext });
    const certificate = socket.getX509Certificate();
    socket.destroy();
    if (!certificate) return 'O arquivo não contém um certificado.';
    const { subject, issuer } = certificate.toLegacyObject();
    const holder = firstNonBlankText(subject.CN);
    // A company's certificate carries its number behind the name: "CLINICA LTDA:11222333000181".
    const [, subjectName = holder, cnpj = ''] = /^(.*):(\d{14})$/.exec(holder) ?? [];
    return {
      cnpj,
      subjectName,
      issuerName: firstNonBlankText(issuer.CN),
      serialNumber: certificate.serialNumber,
      validFrom: new Date(certificate.validFrom).toISOString(),
      validUntil: new Date(certificate.validTo).toISOString(),
      thumbprint: certificate.fingerprint.replaceAll(':', ''),
    };
  } catch (failure) {
    return describeFailure(failure);
  }
}

function describeFailure(failure: unknown): string {
  if (!(failure instanceof Error)) return 'Arquivo de certificado inválido.';
  if (failure.message.includes('mac verify failure')) return 'Senha do certificado incorreta.';
  if ('code' in failure && failure.code === 'ERR_CRYPTO_UNSUPPORTED_OPERATION') {
    return 'Certificado protegido por cifra antiga: inicie o servidor com a opção --openssl-legacy-provider do Node.js.';
  }
  return 'Arquivo de certificado inválido.';
}
