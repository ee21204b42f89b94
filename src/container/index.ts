/** The data layer as screens, widgets and the shell see it. */
export { onDatabaseTakeover } from '@/store/database.ts';
export { isDataKeptInMemoryOnly } from '@/store/indexed-db.ts';
export { initializeDatabase as initializeLocalDatabase } from '@/store/opening.ts';
export * from './accessors.ts';
