import { APPLICATION_PORT } from '@tests/support/clinic-browser/address.ts';

/** The development server has pages that the built application doesn't contain. */
export const TEST_PAGES_PORT = APPLICATION_PORT + 1;
export const TEST_PAGES = `http://localhost:${TEST_PAGES_PORT}/tests/browser`;
