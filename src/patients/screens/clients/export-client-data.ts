/*
 * Loads what is held about one client, serialises it as JSON and starts a download. A client that
 * is not found is turned into a refusal inside the attempted call, so it takes the same way out as
 * a failed reading.
 */
import { attempt } from '@/app/outcomes.ts';
import { clientsUseCases } from '@/container/patients.ts';
import { refuse } from '@/lib/refusal.ts';
import { clientDataExportFileName, serializeClientDataExport } from '@/patients/model/client-data-export.ts';
import { downloadBlob } from '@/platform/files.ts';
import { showToast } from '@/ui/index.ts';

/** Hands the client all that the clinic holds about them, as the law demands. */
export async function exportClientData(clientId: string): Promise<void> {
  const data = await attempt(() => loadExport(clientId), 'Não foi possível exportar os dados do cliente.');
  // Without data there must be neither a file nor the success message.
  if (!data) return;
  const fileName = clientDataExportFileName(data.subject, data.exportedAt);
  downloadBlob(serializeClientDataExport(data), fileName, 'application/json');
  showToast('Dados do titular exportados (LGPD).', 'success');
}

async function loadExport(clientId: string) {
  const data = await clientsUseCases.loadClientDataExport.execute(clientId);
  return data ?? refuse('Cliente não encontrado para exportação.');
}
