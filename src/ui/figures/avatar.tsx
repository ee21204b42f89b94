import { joinClassNames } from '../class-names.ts';

export interface AvatarProps {
  name: string;
  src?: string | null | undefined;
  size?: 'sm' | 'md' | 'lg' | undefined;
}

/** Hidden from assistive technology: the name always stands beside it. */
export function Avatar({ name, src, size = 'md' }: AvatarProps) {
  return (
    <span className={joinClassNames('erp-avatar', size !== 'md' && `erp-avatar--${size}`)} aria-hidden="true">
      {src ? <img src={src} alt="" /> : initialsOf(name)}
    </span>
  );
}

/** "TS" for Trovão da Serra: the first letters of the first and the last word. */
export function initialsOf(name: string): string {
  const words = name.trim().split(/\s+/);
  const ends = words.length > 1 ? [words[0], words.at(-1)] : [words[0]];
  return ends
    .map((word) => Array.from(word ?? '')[0] ?? '')
    .join('')
    .toLocaleUpperCase('pt-BR');
}
