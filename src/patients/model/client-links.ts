import { pluralize } from '@/lib/formats.ts';

/** How many records name a client. */
export interface ClientLinkCounts {
  /** Also those that the client owns in part. */
  animals: number;
  encounters: number;
  charges: number;
}

export function sumClientLinks({ animals, encounters, charges }: ClientLinkCounts): number {
  return animals + encounters + charges;
}

/** "1 animal, 2 atendimentos"; empty for a client without any. */
export function describeClientLinks({ animals, encounters, charges }: ClientLinkCounts): string {
  return [
    ...(animals > 0 ? [pluralize(animals, 'animal', 'animais')] : []),
    ...(encounters > 0 ? [pluralize(encounters, 'atendimento', 'atendimentos')] : []),
    ...(charges > 0 ? [pluralize(charges, 'cobrança', 'cobranças')] : []),
  ].join(', ');
}
