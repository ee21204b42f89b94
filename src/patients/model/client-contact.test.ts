/*
 * Pins down the WhatsApp link with its greeting, and the short description that tells namesakes
 * apart. Clients pass through normalizeClient where the defaults of absent fields matter; the
 * greeting cases use a bare object with the three fields that the link reads.
 */
import { expect, it } from 'vitest';
import { normalizeClient } from './client.ts';
import { clientWhatsAppLink, describeClient } from './client-contact.ts';

it('reaches a client who is older than the question whether the phone has WhatsApp', () => {
  // The whatsapp flag is left out on purpose: a false one would make the link null, so a match
  // shows that normalizeClient fills it in as true.
  const known = normalizeClient({ name: 'Ana', phone: '11987654321' });
  expect(clientWhatsAppLink(known, { tradeName: '', legalName: '' })).toMatch(/5511987654321/);
});

const client = { name: 'Ana', phone: '11987654321', whatsapp: true };

// A blank trade name gives way to the legal name, whose final full stop is dropped so that the
// sentence doesn't end in two.
it.each([
  [{ tradeName: 'Clínica Azul', legalName: 'Azul Ltda.' }, 'Olá Ana! Aqui é da Clínica Azul.'],
  [{ tradeName: ' ', legalName: 'Azul Ltda.' }, 'Olá Ana! Aqui é da Azul Ltda.'],
  [{ tradeName: '', legalName: '' }, 'Olá Ana!'],
])('greets in the name of the clinic %j', (clinic, text) => {
  expect(clientWhatsAppLink(client, clinic)).toBe(
    `https://wa.me/5511987654321?text=${encodeURIComponent(text)}`,
  );
  expect(clientWhatsAppLink({ ...client, whatsapp: false }, clinic)).toBeNull();
});

// In the last row only one of the two has a trait, which is enough to keep them apart.
it.each([
  [{ phone: '35991550010' }, { phone: '992667000' }],
  [{ street: 'Sítio da Ponte' }, { street: 'Fazenda Boa Vista' }],
  [{ document: '52998224725' }, {}],
])('tells a client with %j from the namesake of the same town with %j', (one, other) => {
  const [first, second] = [one, other].map((traits) =>
    describeClient(normalizeClient({ name: 'José Maria da Silva', city: 'Lavras', ...traits })),
  );
  expect(first).not.toBe(second);
});
