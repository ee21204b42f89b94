import { useEffect, useRef } from 'react';
import { ToneMark, toneClass } from '@/ui/index.ts';

/** What stands above the button: how the sign-in goes, or why it doesn't. */
export function StatusMessage({ isError, isUrgent, children }: StatusMessageProps) {
  const tone = isError ? 'danger' : 'success';
  const line = useRef<HTMLParagraphElement>(null);
  useEffect(() => {
    // On a phone a long form hides it below, and "Continuar" would seem to do nothing.
    if (isError && children) line.current?.scrollIntoView({ block: 'nearest' });
  }, [isError, children]);
  return (
    <p ref={line} className={`erp-sign-in__status ${toneClass(tone)}`} role={isUrgent ? 'alert' : 'status'}>
      <ToneMark tone={tone} />
      <span>{children}</span>
    </p>
  );
}

interface StatusMessageProps {
  isError: boolean;
  /** Announced at once, whatever is being read. */
  isUrgent?: boolean;
  children: string;
}

const ERROR_WORDS = [
  'falha',
  'inválid',
  'invalid',
  'bloqueado',
  'acesso encerrado',
  'erro',
  'nenhum',
  'obrigatório',
  'obrigatoria',
  'obrigatória',
  'deve ter',
  'preencha conta',
];

/** The server's messages come as plain text, so their words decide. */
export function isErrorStatusMessage(message: string): boolean {
  const text = message.toLocaleLowerCase('pt-BR');
  return text.startsWith('http ') || ERROR_WORDS.some((word) => text.includes(word));
}

/** Here every refusal about the password is an error; on the sign-in screen the word also stands in hints. */
export function isBootstrapStatusError(message: string): boolean {
  const text = message.toLocaleLowerCase('pt-BR');
  return ['obrigatório', 'senha', 'erro'].some((word) => text.includes(word));
}
