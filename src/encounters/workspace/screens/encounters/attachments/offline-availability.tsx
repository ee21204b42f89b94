/*
 * Shows how many of a visit's files have their content on this device, and offers to fetch the
 * contents. An effect asks for each file whether it is here and stores the count. fetchAll goes
 * through the files one by one, and when it sets its progress back to null the effect counts
 * again. So the number shown comes from a new look, not from what the loop believes it has
 * fetched.
 */
import { useEffect, useState } from 'react';
import { attachmentContents } from '@/container/printing.ts';
import type { EncounterAttachment } from '@/encounters/domain/model/attachment.ts';
import { logger } from '@/platform/log.ts';
import { Button } from '@/ui/index.ts';

const log = logger.module('anexos-offline');

/** Tells how many files open in a stable without a network, and fetches the others. */
export function OfflineAvailability({ files }: { files: readonly EncounterAttachment[] }) {
  const [available, setAvailable] = useState<number>();
  const [fetched, setFetched] = useState<number | null>(null);
  const [failures, setFailures] = useState(0);
  const total = files.length;
  // A replaced content changes this text, while a new array with the same files doesn't.
  const known = files.map(({ id, localBlobKey }) => `${id} ${localBlobKey}`).join();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a letter typed into a description moves no file
  useEffect(() => {
    if (fetched !== null) return;
    let hasLeft = false;
    // A look that fails counts as not here; uncaught, it would reject the whole Promise.all and no
    // count would be set.
    const look = (file: EncounterAttachment) =>
      attachmentContents.hasLocalAttachmentContent(file).catch(() => false);
    Promise.all(files.map(look)).then((found) => !hasLeft && setAvailable(found.filter(Boolean).length));
    return () => {
      hasLeft = true;
    };
  }, [known, fetched]);

  async function fetchAll() {
    let failed = 0;
    for (const [at, file] of files.entries()) {
      // The index equals the number of files already dealt with: during the third of five the
      // button says 2 of 5.
      setFetched(at);
      // One failure is logged and counted, and the loop goes on with the next file.
      const isHere = await attachmentContents.ensureAttachmentContent(file).catch((error: unknown) => {
        log.warn('Falha ao deixar anexo disponível offline', { attachmentId: file.id, error: String(error) });
        return false;
      });
      if (!isHere) failed += 1;
    }
    setFailures(failed);
    setFetched(null);
  }

  if (total === 0 || available === undefined) return null;
  const missing = total - available;
  return (
    <div className="attachments-offline" role="status">
      {missing > 0
        ? `${available} de ${total} abrem sem internet.`
        : total === 1
          ? 'O anexo abre sem internet.'
          : `Todos os ${total} anexos abrem sem internet.`}
      {missing > 0 && (
        <Button size="sm" disabled={fetched !== null} onClick={fetchAll}>
          {fetched === null ? `Baixar ${missing} para uso offline` : `Baixando ${fetched} de ${total}...`}
        </Button>
      )}
      {failures > 0 && (
        <p>
          {failures === 1 ? '1 anexo não pôde ser baixado' : `${failures} anexos não puderam ser baixados`} —
          verifique a conexão e tente de novo.
        </p>
      )}
    </div>
  );
}
