export interface TotpSetup {
  secret: string;
  /** What an authenticator application reads from a link or a drawn code. */
  uri: string;
}

export function buildOtpauthUri({
  secret,
  login,
  issuer,
}: Record<'secret' | 'login' | 'issuer', string>): string {
  const query = new URLSearchParams({ secret, issuer, algorithm: 'SHA1', digits: '6', period: '30' });
  return `otpauth://totp/${encodeURIComponent(`${issuer}:${login}`)}?${query}`;
}

/** Groups of four, for typing into the application by hand. */
export function groupSecretForDisplay(secret: string): string {
  return secret.replace(/.{4}(?=.)/g, '$& ');
}
