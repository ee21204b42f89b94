/*
 * Generates a whole clinic, from staff to stock, and yields it in portions as the consumer asks
 * for them. Staff, catalog and clients come first, then the visits in batches, the agenda with
 * stays and seasons, purchasing with its invoices, and finally products with their movements. The
 * visits change the lots in the shared catalog as they are recorded, so the last portion is right
 * only once all visits are done. One seeded generator serves clients and visits, while later
 * additions have their own.
 */
import { normalizeCompanyProfile } from '@/admin/model/company-profile.ts';
import { createDefaultStockLocation } from '@/catalog/model/locations.ts';
import type { Product } from '@/catalog/model/product-record.ts';
import { hospitalizationRowKey } from '@/clinical/model/hospitalization.ts';
import type { Supplier } from '@/purchasing/model/supplier.ts';
import { createAgenda } from './agenda.ts';
import { createCatalog, toProduct, toPurchases } from './catalog.ts';
import { createHousehold, type Household, shareAnimals } from './clients.ts';
import { createInvoices } from './invoices.ts';
import { createPurchaseOrders, createSuppliers } from './purchases.ts';
import { SeededRandom } from './random.ts';
import { type ClinicAtWork, type ClinicRows, noVisitRows } from './rows.ts';
import { createSeasons } from './seasons.ts';
import { createStaff } from './staff.ts';
import { createStays } from './stays.ts';
import { planVisits, recordVisit } from './visits.ts';

/**
 * Recorded visits for each portion: 1,200 visits come as 500, 500 and 200.
 */
const VISITS_AT_A_TIME = 500;

export interface ClinicSize {
  /** 5,000 clients over 10 years bring some 50,000 encounters. */
  readonly clients?: number;
  /**
   * Also sets how many lots are bought, since purchases run from the start to today.
   */
  readonly years?: number;
  /**
   * Repeats a clinic exactly only together with the same today, which otherwise is the current
   * time.
   */
  readonly seed?: number;
  /** The clinic's history ends here, and its agenda begins. */
  readonly today?: Date;
}

/**
 * The records of a practice for horses in the interior of São Paulo, in portions that fit a transaction. The
 * same size gives the same clinic again.
 */
export function* generateClinic({
  clients = 5000,
  years = 10,
  seed = 1,
  today = new Date(),
}: ClinicSize = {}): Generator<ClinicRows> {
  const random = new SeededRandom(seed);
  // A copy, because setFullYear changes the date in place and today is still needed. From 29
  // February, a target year without that day gives 1 March.
  const start = new Date(today);
  start.setFullYear(start.getFullYear() - years);
  const staff = createStaff(random, start);
  const catalog = createCatalog(random, start, today);
  // All households exist before any animal is shared, as a partner may be any of them.
  const households = shareAnimals(
    random,
    Array.from({ length: clients }, () => createHousehold(random, start, today)),
  );
  const now = today.toISOString();
  // Comes first because the later portions refer to these clients, animals and services by id.
  yield {
    users: staff,
    serviceRecords: [...catalog.services],
    exams: [...catalog.exams],
    stockLocations: [createDefaultStockLocation(start.toISOString())],
    company: [{ key: 'profile', value: createProfile(start), updatedAt: now }],
    clients: households.map(({ client }) => client),
    animals: households.flatMap(({ animals }) => animals),
  };

  // Carried through all visits: the catalog and lastNumbers keep their state from batch to batch,
  // and only rows is replaced.
  const clinic: ClinicAtWork = {
    random,
    catalog,
    veterinarians: staff.filter((user) => user.crmv !== ''),
    today,
    lastNumbers: new Map(),
    rows: noVisitRows(),
  };
  const visits = planVisits(random, households, today);
  for (let first = 0; first < visits.length; first += VISITS_AT_A_TIME) {
    // A new set of rows for each batch; going on with the old one would add to a portion already
    // handed out.
    clinic.rows = noVisitRows();
    for (const visit of visits.slice(first, first + VISITS_AT_A_TIME)) recordVisit(clinic, visit);
    yield clinic.rows;
  }

  // With chance of its own: what these modules add must not change the clinic's visits.
  yield createRegistries({ ...clinic, random: new SeededRandom(seed + 1) }, households, years);

  // Chance of its own again, for the same reason.
  const buying = new SeededRandom(seed + 2);
  // Must precede the orders, which refer to suppliers, and the invoices, which look them up by id.
  const suppliers = createSuppliers(buying, start);
  const purchaseOrders = createPurchaseOrders(buying, {
    start,
    today,
    suppliers,
    products: catalog.products,
  });
  yield { suppliers, purchaseOrders, ...createInvoices(purchaseOrders, suppliers, today) };

  // Last, since the visits decide what is left of each lot.
  yield {
    products: catalog.products.map((product, place) => soldBy(suppliers[place % 12], toProduct(product))),
    inventoryMovements: catalog.products.flatMap((product) => toPurchases(random, product)),
  };
}

/**
 * Suppliers take turns: products 0, 12 and 24 go to the first. If there are fewer than 12, some
 * places find none and the product stays without a supplier.
 */
function soldBy(supplier: Supplier | undefined, product: Product): Product {
  return supplier ? { ...product, supplierId: supplier.id, supplierName: supplier.legalName } : product;
}

/** Ten years of appointments, of animals that stayed, and of mares. */
function createRegistries(clinic: ClinicAtWork, households: readonly Household[], years: number): ClinicRows {
  // This generator is the separate one handed in by the caller; the catalog and the running
  // numbers are still those of the visits.
  const { random, today } = clinic;
  const agenda = createAgenda(random, households, { years, today });
  const { stays, encounters } = createStays({ ...clinic, households, years });
  // The agenda is a single row holding all appointments, whereas each stay gets a row under its
  // own key.
  return {
    encounters,
    appState: [
      { key: 'agenda:appointments', value: agenda, updatedAt: today.toISOString() },
      ...stays.map((stay) => ({
        key: hospitalizationRowKey(stay.id),
        value: stay,
        updatedAt: stay.updatedAt,
      })),
    ],
    reproducaoFichas: createSeasons(random, households, { years, today }).map((ficha) => ({
      key: ficha.id,
      value: ficha,
      updatedAt: ficha.updatedAt,
    })),
  };
}

/**
 * Dated to the clinic's start, although the row that holds it carries today's date.
 */
function createProfile(since: Date) {
  return normalizeCompanyProfile({
    legalName: 'Clínica Equina Serra Azul Ltda.',
    tradeName: 'Clínica Equina Serra Azul',
    phone: '1932520000',
    email: 'contato@example.com',
    street: 'Rodovia dos Tropeiros',
    streetNumber: '1200',
    district: 'Zona Rural',
    city: 'Jaguariúna',
    stateCode: 'SP',
    stateName: 'São Paulo',
    technicalResponsibleName: 'Marina Prado Leite',
    kmRatePerKm: 2.8,
    createdAt: since.toISOString(),
    updatedAt: since.toISOString(),
  });
}
