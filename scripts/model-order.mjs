/*
 * Searches the text of each model under `src` for imports from `@/…/model/…` and ends the process
 * with status 1 if one of them belongs to a module further down the list.
 */
import { readdirSync, readFileSync } from 'node:fs';

/** The `model` of a module knows only those of the modules before it: each can be read without the later ones. */
const MODULES = [
  'sync',
  'audit',
  'identity',
  'patients',
  'catalog',
  'finance',
  'encounters/domain',
  'admin',
  'clinical',
  'printing',
  'encounters/workspace',
  'purchasing',
  'reports',
];

export function checkModelOrder() {
  const files = readdirSync('src', { recursive: true }).map((file) => file.replaceAll('\\', '/'));
  const models = files.filter((file) => /\/model\/.*\.ts$/.test(file) && !file.endsWith('.test.ts'));
  const refused = models.flatMap((file) => {
    const imports = readFileSync(`src/${file}`, 'utf8').matchAll(/ from '@\/(.+\/model\/.+)';/g);
    return [...imports]
      .filter(([, imported]) => placeOf(imported) > placeOf(file))
      .map(([, imported]) => `src/${file} imports ${imported}`);
  });
  if (refused.length === 0) return;
  console.error(`A model imports only those of the modules before its own:\n${refused.join('\n')}`);
  process.exit(1);
}

/**
 * The place in the list decides: `patients` (3) may not import `finance` (5). A path outside the
 * list gives -1, so as an import it passes, while as the importer it is refused every listed
 * model.
 */
function placeOf(file) {
  return MODULES.findIndex((module) => file.startsWith(`${module}/model/`));
}
