/*
 * Wraps the body of a visit's paper in a complete HTML page, with its styles, a JSON manifest and
 * the script that starts the printing. The input is completed once at the start, and both manifest
 * and visible body are built from that result, so they agree on type, version and time of issue.
 */
import { html, ownMarkup } from '@/lib/markup.ts';
import {
  buildPrintableArtifactManifest,
  embedJsonForScript,
  MANIFEST_ELEMENT_ID,
} from '../artifact-manifest.ts';
import { buildEncounterPrintFileName } from '../document-names.ts';
import type { PreparedAttachment } from '../prepared-attachment.ts';
import { PRINT_DOCUMENT_CSS } from '../print-styles.ts';
import { buildPrintWaitScript } from '../print-when-ready.ts';
import { attachmentAvailabilityMessage } from './attachments.ts';
import { buildEncounterPrintBody } from './encounter-body.ts';
import { describeEncounterDocument, type EncounterPrintInput } from './encounter-print-input.ts';

/** A visit as one self-contained page that prints itself. */
export function buildEncounterPrintHtml(input: EncounterPrintInput): string {
  const printed = describeEncounterDocument(input);
  const { documentType, documentId, snapshotSource, emission, preparedAttachments } = printed;
  // The same name serves as the page title and goes to the print script.
  const fileName = buildEncounterPrintFileName(printed.encounter, documentType);
  const manifest = buildPrintableArtifactManifest(
    { documentKind: 'encounter', documentId, documentType, snapshotSource, ...emission },
    preparedAttachments.map(withAvailabilityMessage),
  );
  // The styles and the JSON go in through ownMarkup as they are. The JSON passes through
  // embedJsonForScript first, since it stands inside a script element, which a closing script tag
  // within the data would end early.
  return html`<!doctype html>
<html lang="pt-BR">
<head>
<meta charset="utf-8">
<title>${fileName}</title>
<style>${ownMarkup(PRINT_DOCUMENT_CSS)}</style>
<script type="application/json" id="${MANIFEST_ELEMENT_ID}">${ownMarkup(embedJsonForScript(manifest))}</script>
</head>
<body>
${buildEncounterPrintBody(printed)}
${buildPrintWaitScript(fileName)}
</body>
</html>`.text;
}

/**
 * The manifest gets the readable message in place of the raw error detail. It is put on a copy, so
 * the body still receives the attachment with its original error.
 */
function withAvailabilityMessage(attachment: PreparedAttachment): PreparedAttachment {
  if (!(attachment.error || attachment.errorDetail)) return attachment;
  return { ...attachment, errorDetail: attachmentAvailabilityMessage(attachment).message };
}
