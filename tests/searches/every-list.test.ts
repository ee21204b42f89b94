/*
 * Holds the lists of many modules to one rule of search: each word must occur, in any order,
 * whatever the accents and capitals. The records are built once, when the module loads, and each
 * list gets a single one that bears the same name, so a hit is a result of length one. `LISTS`
 * wraps each filter in a function from a text to its results, with the filter's other settings at
 * their neutral values. The test at the end then runs once for each entry, so a new list needs a
 * record and an entry here.
 */
import { aCharge, anAnimal, anEncounter, aProduct } from '@tests/support/records.ts';
import { expect, it } from 'vitest';
import { normalizeServiceRecord } from '@/catalog/model/billables.ts';
import { filterServices } from '@/catalog/model/service-list.ts';
import { DEFAULT_AGENDA_FILTERS, filterAppointments } from '@/clinical/model/agenda-view.ts';
import { findCatalogChoices, listCatalogChoices } from '@/clinical/model/catalog-choices.ts';
import { normalizeHospitalization } from '@/clinical/model/hospitalization-record.ts';
import { createEmptyReproductionFicha } from '@/clinical/model/reproduction.ts';
import { filterFichas } from '@/clinical/model/reproduction-list.ts';
import { DEFAULT_STAY_FILTERS, filterStays } from '@/clinical/model/stay-list.ts';
import {
  DEFAULT_VACCINE_FILTERS,
  filterVaccineRecords,
  withBoosterStatuses,
} from '@/clinical/model/vaccine-list.ts';
import { normalizeVaccineRecord } from '@/clinical/model/vaccine-record.ts';
import { readPulledAppointment } from '@/clinical/use-cases/pulled-appointment.ts';
import { findCatalogOptions, listProductOptions } from '@/encounters/workspace/model/catalog-options.ts';
import { suggestDrugs } from '@/encounters/workspace/model/drug-suggestions.ts';
import {
  filterEncounters,
  NO_ENCOUNTER_FILTERS,
} from '@/encounters/workspace/model/encounter-list-filters.ts';
import { listChargesToInvoice } from '@/finance/model/nota-fiscal-list.ts';
import { filterPayables, NO_PAYABLE_FILTERS } from '@/finance/model/payable-list.ts';
import { normalizePayableTitle } from '@/finance/model/payable-title.ts';
import { filterReceivableRows, NO_RECEIVABLE_FILTERS } from '@/finance/model/receivable-list.ts';
import { buildReceivableRow } from '@/finance/model/receivable-row.ts';
import { createUser } from '@/identity/model/new-user.ts';
import { filterUsers, NO_USER_FILTERS } from '@/identity/screens/users/user-filters.ts';
import { createEmptyPurchaseDocument } from '@/purchasing/model/document.ts';
import { filterHistory, NO_HISTORY_FILTERS, toHistoryEntry } from '@/purchasing/model/entry-history.ts';

/**
 * The accent and the capitals matter: the searches at the end type the first word once without the
 * accent and once with it, and never with these capitals.
 */
const NAME = 'Estância Boa Vista';
/**
 * A fixed time keeps the results apart from the day of the run. At noon UTC it falls on the same
 * day as the plain date that the receivables get.
 */
const NOW = '2026-03-10T12:00:00.000Z';
const id = 'x';

const visit = anEncounter({ clientName: NAME, animalNames: [NAME] });
/**
 * A row of this list carries a search text beside the record. Here it is written by hand, already
 * in small letters and without the accent.
 */
const visits = [{ ...visit, searchText: 'estancia boa vista' }];
const charges = [
  buildReceivableRow(
    { charge: aCharge({ clientName: NAME }), installments: [], paidAmount: 0, openAmount: 100 },
    undefined,
  ),
];
const products = [aProduct({ name: NAME })];
const payables = [normalizePayableTitle({ id, supplierName: NAME })];
const services = [normalizeServiceRecord({ id, name: NAME })];
const appointments = [readPulledAppointment({ id, clientName: NAME })];
const stays = [normalizeHospitalization({ id, clientName: NAME })];
const vaccines = withBoosterStatuses([normalizeVaccineRecord({ id, animalName: NAME })], [anAnimal()]);
const mares = [createEmptyReproductionFicha(id, NAME)];
/**
 * The supplier's name lies one level down, so both levels are spread to keep the other fields of
 * the empty document.
 */
const invoice = createEmptyPurchaseDocument();
const invoices = [
  toHistoryEntry({ ...invoice, supplierPayload: { ...invoice.supplierPayload, legalName: NAME } }),
];
const users = [
  createUser(
    { fullName: NAME, login: id, role: 'user', roleCodes: [] },
    { passwordHash: '', passwordSalt: '', passwordIterations: 1, passwordHashAlgorithm: '' },
  ),
];

/** What each list finds for a search. */
const LISTS: Record<string, (search: string) => readonly unknown[]> = {
  // The same visits are searched through three fields: the general search, the client's name and
  // the animal's name. Each has to follow the rule by itself.
  visits: (search) => filterEncounters(visits, { ...NO_ENCOUNTER_FILTERS, search }),
  "a client's visits": (clientName) => filterEncounters(visits, { ...NO_ENCOUNTER_FILTERS, clientName }),
  "an animal's visits": (animalName) => filterEncounters(visits, { ...NO_ENCOUNTER_FILTERS, animalName }),
  // The filters take the present day in different forms: a plain date here, a `Date` for payables
  // and a full timestamp for stays.
  receivables: (search) => filterReceivableRows(charges, { ...NO_RECEIVABLE_FILTERS, search }, '2026-03-10'),
  "a client's receivables": (clientName) =>
    filterReceivableRows(charges, { ...NO_RECEIVABLE_FILTERS, clientName }, '2026-03-10'),
  'charges to invoice': (search) => listChargesToInvoice(charges, [], search),
  payables: (search) => filterPayables(payables, { ...NO_PAYABLE_FILTERS, search }, new Date(NOW)),
  "suppliers' invoices": (supplier) => filterHistory(invoices, { ...NO_HISTORY_FILTERS, supplier }),
  services: (search) => filterServices(services, { search, quickFilter: 'all', status: '' }),
  "the visit's catalog": (search) => findCatalogOptions(listProductOptions(products), search),
  'drugs to prescribe': (search) => suggestDrugs(products, search, 'Equino'),
  'items of a treatment': (search) =>
    findCatalogChoices(listCatalogChoices({ products, services: [], exams: [] }), search),
  agenda: (search) => filterAppointments(appointments, { ...DEFAULT_AGENDA_FILTERS, search }),
  stays: (search) => filterStays(stays, { ...DEFAULT_STAY_FILTERS, search }, NOW),
  vaccinations: (search) => filterVaccineRecords(vaccines, { ...DEFAULT_VACCINE_FILTERS, search }),
  mares: (search) => filterFichas(mares, { search, status: '' }),
  users: (search) => filterUsers(users, { ...NO_USER_FILTERS, search }),
};

// Each entry is a pair: its key fills the `%s` in the title, and its function arrives as `find`.
it.each(Object.entries(LISTS))('finds among %s by words in any order, without accents', (_list, find) => {
  // Keyboards of phones put a blank behind a word that they complete.
  expect(find('vista ESTANCIA ')).toHaveLength(1);
  // One word occurs in the name and the other doesn't. A filter that took either word, or ignored
  // the search, would still return the record and fail here.
  expect(find('estância jasmim')).toHaveLength(0);
});
