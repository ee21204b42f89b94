import { PassThrough } from 'node:stream';
import { createSecureContext, type SecureContext, TLSSocket } from 'node:tls';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { Refusal } from '../replies.ts';

/** What the clinic sees of its A1 certificate. */
export interface CertificateDescription {
  cnpj: string;
  subjectName: string;
  issuerName: string;
  serialNumber: string;
  validFrom: string;
  validUntil: string;
  thumbprint: string;
}

/** Opens the PKCS#12 file with the password; a connection that is never used hands out the certificate. */
export function openCertificate(pfx: Uint8Array, passphrase: string): CertificateDescription {
  const socket = new TLSSocket(new PassThrough(), {
    isServer: true,
    secureContext: readPfx(Buffer.from(pfx), passphrase),
  });
  const certificate = socket.getX509Certificate();
  socket.destroy();
  if (!certificate) throw new Refusal('O arquivo não contém um certificado.', 422);
  const { subject, issuer } = certificate.toLegacyObject();
  // The name of a company's A1 certificate ends in its number: "CLINICA LTDA:11222333000181".
  const [subjectName = '', number = ''] = subject.CN.split(':');
  return {
    cnpj: number.length === 14 ? onlyDigits(number) : '',
    subjectName,
    issuerName: issuer.CN,
    serialNumber: certificate.serialNumber,
    validFrom: new Date(certificate.validFrom).toISOString(),
    validUntil: new Date(certificate.validTo).toISOString(),
    thumbprint: certificate.fingerprint.replaceAll(':', ''),
  };
}

function readPfx(pfx: Buffer, passphrase: string): SecureContext {
  try {
    return createSecureContext({ pfx, passphrase });
  } catch (failure) {
    throw new Refusal(describe(failure), 422);
  }
}

function describe(failure: unknown): string {
  if (!(failure instanceof Error)) return 'Certificado inválido.';
  if (failure.message.includes('mac verify')) return 'Senha do certificado incorreta.';
  if ('code' in failure && failure.code === 'ERR_CRYPTO_UNSUPPORTED_OPERATION') {
    return 'Certificado protegido por uma cifra antiga: inicie o servidor com node --openssl-legacy-provider.';
  }
  return 'Arquivo de certificado inválido.';
}
