/** The development server has pages that the built application doesn't contain. */
export const TEST_PAGES_PORT = 4184;
export const TEST_PAGES = `http://localhost:${TEST_PAGES_PORT}/tests/browser`;
