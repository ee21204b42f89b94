/*
 * Lists up to 50 visits in a table, latest first, with a button for each kind of document that can
 * be printed. The database is initialized before the visits are read, and a click then collects
 * what the chosen document needs.
 */
import {
  companyProfileStore,
  encounterItemsRepository,
  encountersRepository,
  initializeLocalDatabase,
} from '@/container/index.ts';
import { encounterPrinting } from '@/container/printing.ts';
import type { Encounter } from '@/encounters/domain/model/encounter.ts';
import type { EncounterPrintRequestType } from '@/printing/model/document-types.ts';

/**
 * The labels are also the list of buttons. The `Record` type makes a new kind of document a
 * compile error here until it has a label.
 */
const DOCUMENTS: Record<EncounterPrintRequestType, string> = {
  clinical: 'Ficha clínica',
  receipt: 'Recibo',
  quote: 'Orçamento',
};

/** Prints the latest visits of the clinic in this browser, for as long as no screen of the application does. */
await initializeLocalDatabase();
const visits = await encountersRepository.page({ index: 'encounterDate', limit: 50, descending: true });
document.getElementById('visits')?.replaceChildren(...visits.map(createRow));

function createRow(encounter: Encounter): HTMLTableRowElement {
  const row = document.createElement('tr');
  const { encounterNumber, clientName, status } = encounter;
  // Set as text, so a client's name is never read as markup.
  for (const text of [encounterNumber, clientName, status]) row.insertCell().textContent = text;
  for (const [type, label] of Object.entries(DOCUMENTS)) {
    const button = document.createElement('button');
    button.textContent = label;
    button.onclick = () => print(encounter, type as EncounterPrintRequestType); // `entries` forgets the keys' type
    row.insertCell().append(button);
  }
  return row;
}

/**
 * Items and company are read at the click, not when the table is built, so later changes to them
 * are printed too.
 */
async function print(encounter: Encounter, type: EncounterPrintRequestType): Promise<void> {
  const items = await encounterItemsRepository.listByEncounter(encounter.id);
  const company = await companyProfileStore.reloadCompanyProfile();
  await encounterPrinting.orchestrateEncounterPrint({ encounter, items, company, type });
}
