/*
 * Turns two Markdown texts into the titled sections that the acceptance dialog shows. The
 * provider's names are filled in first, on the raw text, which is then cut at its "## " headings
 * and each piece into paragraphs.
 */
import { LEGAL_DOCUMENT_VERSIONS, type LegalDocumentType } from '@/admin/model/legal-acceptance.ts';
import privacyPolicy from './privacy-policy.md?raw';
import { fillInProvider, LEGAL_PROVIDER, type LegalProvider } from './provider.ts';
import termsOfUse from './terms-of-use.md?raw';

export interface LegalDocument {
  type: LegalDocumentType;
  title: string;
  version: string;
  summary: string;
  sections: { heading: string; paragraphs: string[] }[];
}

/** In the order in which they are read. */
export function createLegalDocuments(provider: LegalProvider = LEGAL_PROVIDER): LegalDocument[] {
  return [
    readDocument('terms_of_use', 'Termos de Uso', fillInProvider(termsOfUse, provider)),
    readDocument('privacy_policy', 'Política de Privacidade', fillInProvider(privacyPolicy, provider)),
  ];
}

function readDocument(type: LegalDocumentType, title: string, text: string): LegalDocument {
  // What stands before the first heading is the summary. In each later piece the first paragraph
  // is the heading and the rest is its text.
  const [summary = [], ...sections] = text.split(/^## /m).map(splitIntoParagraphs);
  return {
    type,
    title,
    version: LEGAL_DOCUMENT_VERSIONS[type],
    summary: summary.join(' '),
    sections: sections.map(([heading = '', ...paragraphs]) => ({ heading, paragraphs })),
  };
}

/**
 * Only a blank line parts paragraphs; a single line break becomes a space. A heading therefore
 * needs a blank line after it, or it merges with the text below.
 */
function splitIntoParagraphs(text: string): string[] {
  return (
    text
      .trim()
      .split(/\n{2,}/)
      .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
      // A sentence that ends with "Ltda." has its full stop.
      .map((paragraph) => paragraph.replaceAll('..', '.'))
  );
}
