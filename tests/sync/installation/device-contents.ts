import { companyLogoBlobKey } from '@/admin/model/company-logos.ts';
import { hospitalizationRowKey } from '@/clinical/model/hospitalization.ts';
import { normalizeReproductionFicha } from '@/clinical/model/reproduction.ts';
import { asPlainObject, isPlainObject, type PlainObject } from '@/lib/values.ts';
import { getBlob } from '@/store/blob-store.ts';
import { getDatabase } from '@/store/database.ts';
import { fetchBlobWithDeviceHeaders } from '@/sync/use-cases/uploads/file-requests.ts';
import type { ClinicContainer } from '../../support/clinic-container.ts';
import { readStay } from './clinical-work.ts';

/**
 * What concerns only the device that holds the file, or that changed or moved the product; and the stamp that a change gets
 * when it is queued, which the sender's own copy may lack.
 */
const OF_THIS_DEVICE = ['content', 'localBlobKey', 'hlcUpdatedAt', 'atServer', 'stockMarks', 'deviceId'];

/**
 * A deletion names the record and little more: a device that never saw the record dates it anew. And a dose that two
 * people gave is one line of the visit, which each device had begun by itself.
 */
const OF_LIVING_RECORDS = ['createdAt'];

/** All that the devices of a clinic must agree about, by kind and id. */
export async function readRecords(container: ClinicContainer): Promise<Record<string, PlainObject>> {
  const records: Record<string, PlainObject> = {};
  const add = (kind: string, record: { id: string }) => {
    const { deletedAt } = asPlainObject(record);
    const isDatedApart = Boolean(deletedAt) || kind === 'encounterItems';
    records[`${kind} ${record.id}`] = asPlainObject(shared(record, isDatedApart ? OF_LIVING_RECORDS : []));
  };
  const kinds = Object.keys(container.foundation.createRecordWriters());
  for (const table of getDatabase().tables.filter(({ name }) => kinds.includes(name))) {
    for (const row of await table.toArray()) add(table.name, row);
  }
  for (const { value } of await container.reproducaoKV.list()) {
    add('reproducaoFichas', normalizeReproductionFicha(value));
  }
  for await (const rows of container.appStateKV.pagesUnder(hospitalizationRowKey(''))) {
    for (const { value } of rows) add('hospitalizations', readStay(value));
  }
  for (const { value } of await container.xmlImportsKV.list()) add('xmlImports', value);
  for (const appointment of await container.agenda.loadAgendaAppointments()) {
    add('agendaAppointments', appointment);
  }
  for (const acceptance of await container.legalAcceptances.loadLegalAcceptances()) {
    const { id, acceptedByEmail: notes, documentType, acceptedAt: updatedAt } = acceptance;
    add('legalAcceptances', { id, ...{ notes, documentType, updatedAt } });
  }
  const company = await container.companyKV.get('profile');
  if (company) add('company', await container.companyProfile.reloadCompanyProfile());
  for (const { id, fullName, login, role, isActive, updatedAt } of await container.users.list()) {
    add('users', { id, ...{ fullName, login, role, isActive, updatedAt } });
  }
  return records;
}

export interface FoundFile {
  fileName: string;
  /** Null where there is none. */
  onDevice: string | null;
  onServer: string | null;
}

/** What lies behind the names of files in the records. */
export async function readFiles(container: ClinicContainer): Promise<FoundFile[]> {
  const photos = (await container.animals.list()).map(({ photo }) => photo);
  const attachments = (await container.encounters.list()).flatMap((encounter) => encounter.attachments);
  const pictures = (await container.products.list()).flatMap(({ assets }) => assets);
  const { logoA } = await container.companyProfile.reloadCompanyProfile();
  return Promise.all([
    ...[...photos, ...attachments].map(
      (file) => file && find(file.fileName, file.localBlobKey, file.publicUrl),
    ),
    ...pictures.map((file) => find(file.fileNameOriginal, file.localBlobId, file.remoteUrl)),
    logoA && find(logoA.fileName, companyLogoBlobKey('logoA'), logoA.remoteUrl),
  ]).then((found) => found.filter((file) => file !== null));
}

async function find(fileName: string, key = '', address = ''): Promise<FoundFile> {
  const [onDevice, onServer] = [key && (await getBlob(key)), await fetchBlobWithDeviceHeaders(address)];
  return {
    fileName,
    onDevice: onDevice ? await onDevice.text() : null,
    onServer: (await onServer?.text()) ?? null,
  };
}

function shared(value: unknown, leftOut: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => shared(entry, leftOut));
  if (!isPlainObject(value)) return value;
  const fields = Object.entries(value).filter(([name]) => ![...OF_THIS_DEVICE, ...leftOut].includes(name));
  return Object.fromEntries(fields.map(([name, content]) => [name, shared(content, leftOut)]));
}
