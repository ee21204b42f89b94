import { showCrmv } from '@/identity/model/user.ts';
import { html, type Markup } from '@/lib/markup.ts';
import { imageAddressOf, type StoredImage } from '@/lib/stored-image.ts';

/** A person whose name stands on a document. */
export interface PrintSigner {
  userId: string;
  fullName: string;
  crmv: string | null;
  signature?: StoredImage | null | undefined;
}

export interface DocumentSigner extends PrintSigner {
  title: 'Médico Veterinário Responsável' | 'Responsável documental';
}

export interface DocumentPeople {
  responsibleVet?: PrintSigner | undefined;
  /** The user who prints. */
  printedBy?: PrintSigner | undefined;
  /** The visit's veterinarian where it isn't who prints; they may have left the clinic. */
  otherVet?: string | undefined;
}

/** Whoever only stands in for the veterinarian must not sign as one: an authority goes by it. */
export function resolveDocumentSigner(people: DocumentPeople): DocumentSigner | null {
  const { responsibleVet, printedBy, otherVet } = people;
  if (responsibleVet) return { ...responsibleVet, title: 'Médico Veterinário Responsável' };
  if (!printedBy) return null;
  const isVet = showCrmv(printedBy.crmv) !== '' && !otherVet;
  return { ...printedBy, title: isVet ? 'Médico Veterinário Responsável' : 'Responsável documental' };
}

export function buildSignatureSection(signer: DocumentSigner | null, printedByName = ''): Markup | null {
  if (!signer) return null;
  const signature = imageAddressOf(signer.signature);
  const registration = showCrmv(signer.crmv);
  return html`<section class="print-section print-signature-section">
<h3>${signer.title}</h3>
${
  signature
    ? html`<img class="print-signature-image" src="${signature}" alt="Assinatura digital de ${signer.fullName}">`
    : html`<div class="print-signature-line"></div>`
}
<p><strong>${signer.fullName}</strong></p>
${registration && html`<p>${registration}</p>`}
${printedByName.trim() && html`<p class="print-muted">Impresso por: ${printedByName}</p>`}
</section>`;
}
