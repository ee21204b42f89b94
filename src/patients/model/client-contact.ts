import { joinPresent } from '@/lib/formats.ts';
import { formatDocument, formatPhone } from '@/lib/input-masks.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { buildWhatsAppLink } from '@/lib/whatsapp.ts';
import type { Client } from './client.ts';

/** Null for a client that WhatsApp doesn't reach. A clinic without a name introduces itself with none. */
export function clientWhatsAppLink(
  { name, phone, whatsapp }: Pick<Client, 'name' | 'phone' | 'whatsapp'>,
  { tradeName, legalName }: { tradeName: string; legalName: string },
): string | null {
  if (!whatsapp) return null;
  // "Ltda." ends the sentence by itself.
  const clinic = firstNonBlankText(tradeName, legalName).replace(/\.$/, '');
  const greeting = `Olá ${firstNonBlankText(name, 'tutor(a)')}!`;
  return buildWhatsAppLink(phone, clinic ? `${greeting} Aqui é da ${clinic}.` : greeting);
}

/** What tells a client from a namesake: in one town, two are called "José Maria da Silva", and neither gave a CPF. */
export function describeClient({ city, document, type, phone, email, street }: Client): string {
  const trait = firstNonBlankText(formatDocument(document, type), formatPhone(phone), email, street);
  return joinPresent([city, trait]);
}
