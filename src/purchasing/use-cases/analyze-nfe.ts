/*
 * Checks the text of an NF-e, hashes it, parses it and reads the result into a purchase document.
 * That document and the active products then go through the automatic linking of its lines. The
 * size and entity checks come before the hash and the parser, so neither starts on a text that has
 * not passed them. The text itself travels on inside the document as evidence.
 */
import { refuse } from '@/lib/refusal.ts';
import type { XmlElement } from '@/lib/xml-elements.ts';
import { sha256Hex } from '@/platform/web-crypto.ts';
import type { Stores } from '@/store/types.ts';
import type { PurchaseDocument } from '../model/document.ts';
import { autoResolvePurchaseDocument } from '../model/item-resolution.ts';
import { readNfe } from '../model/nfe-document.ts';

export const NFE_XML_MAX_BYTES = 5 * 1024 * 1024;
const NFE_PARSER_VERSION = 'nfe-dom-v2';

interface NfeFile {
  xmlContent: string;
  fileName: string;
}

/** Makes an invoice of a supplier's file, with its lines linked to the catalog. Stores nothing. */
export class NfeXmlAnalyzer {
  private readonly products: Pick<Stores['products'], 'listActive'>;
  private readonly parseXml: (text: string) => XmlElement | null;

  constructor(
    products: Pick<Stores['products'], 'listActive'>,
    parseXml: (text: string) => XmlElement | null,
  ) {
    this.products = products;
    this.parseXml = parseXml;
  }

  async analyzeXml({ xmlContent, fileName }: NfeFile): Promise<PurchaseDocument> {
    const fileSizeBytes = assertSafeXmlForIngestion(xmlContent);
    // Taken of the text alone, so the same file under another name gets the same id.
    const digest = `sha256:${await sha256Hex(xmlContent)}`;
    const document = readNfe(this.parseXml(xmlContent));
    const fileEvidence = {
      sourceFileId: digest,
      sha256: digest,
      originalFileName: fileName,
      fileSizeBytes,
      ingestedAt: document.createdAt,
      parserVersion: NFE_PARSER_VERSION,
      parseStatus: 'parsed',
      rejectionReason: '',
      rawContent: xmlContent,
    };
    return autoResolvePurchaseDocument(
      { ...document, sourceFileName: fileName, sourceFileId: digest, fileEvidence },
      await this.products.listActive(),
    );
  }
}

/** Before anything reads the text: entities of a few bytes can fill the memory. Gives its size. */
function assertSafeXmlForIngestion(xmlContent: string): number {
  // Counted in bytes, not characters: an accented letter takes two in UTF-8. A text of exactly the
  // limit still passes.
  const { byteLength } = new TextEncoder().encode(xmlContent);
  if (byteLength > NFE_XML_MAX_BYTES) {
    refuse('XML excede o tamanho máximo permitido para ingestão segura.');
  }
  if (/<!(DOCTYPE|ENTITY)/i.test(xmlContent)) {
    refuse('XML rejeitado por política de segurança de ingestão.');
  }
  return byteLength;
}
