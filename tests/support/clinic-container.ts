/*
 * Joins the foundation container and the exports of ten container modules in one flat object, and
 * importing it loads them all. The order of the spreads counts: if two modules export the same
 * name, the later one replaces the earlier.
 */
import * as admin from '@/container/admin.ts';
import * as catalog from '@/container/catalog.ts';
import * as clinical from '@/container/clinical.ts';
import * as encounterWorkspace from '@/container/encounter-workspace.ts';
import * as encounters from '@/container/encounters.ts';
import * as finance from '@/container/finance.ts';
import { foundationContainer } from '@/container/foundation-container.ts';
import * as patients from '@/container/patients.ts';
import * as printing from '@/container/printing.ts';
import * as purchasing from '@/container/purchasing.ts';
import * as reports from '@/container/reports.ts';

/** Every store and every module's use cases, which the application loads one screen after the other. */
export const clinicContainer = {
  ...foundationContainer,
  ...admin,
  ...catalog,
  ...clinical,
  ...encounterWorkspace,
  ...encounters,
  ...finance,
  ...patients,
  ...printing,
  ...purchasing,
  ...reports,
};

/**
 * Derived from the object, so it follows what the modules export.
 */
export type ClinicContainer = typeof clinicContainer;
