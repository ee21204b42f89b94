/*
 * Builds one HTML page from the folders of pictures: a heading for each screen and, below it, its
 * looks side by side.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { LOOKS, PICTURES_FOLDER } from './looks.ts';

/** Writes a page that shows every picture beside its other looks. */
export default function writeContactSheet(): void {
  // Without the folder no picture was taken, and there is nothing to show.
  if (!existsSync(PICTURES_FOLDER)) return;
  // Folders only: the sheet itself is written into this same place and must not count as a screen.
  const names = readdirSync(PICTURES_FOLDER, { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name)
    .sort();
  const sheet = join(PICTURES_FOLDER, 'index.html');
  writeFileSync(sheet, toPage(names));
  console.log(`${names.length} screens: ${sheet}`);
}

function toPage(names: readonly string[]): string {
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>Screens</title>
<style>
  body { margin: 24px; font: 15px system-ui; color: #222; background: #ddd }
  section { display: flex; gap: 16px; align-items: start; margin-bottom: 40px }
  img { display: block; width: 100%; box-shadow: 0 1px 6px #0006 }
</style>
${names.map(toSection).join('\n')}
</html>
`;
}

function toSection(name: string): string {
  // Not every screen has every look, as documents are taken in one. A missing file is left out
  // instead of showing as a broken image.
  const taken = LOOKS.filter(({ name: look }) => existsSync(join(PICTURES_FOLDER, name, `${look}.png`)));
  const pictures = taken.map(({ name: look, width }) => {
    const file = `${name}/${look}.png`;
    // Widths are shares of the row, so all looks appear at one scale: with all four, a phone gets
    // 390 of 3660 parts, about a tenth.
    return `<a href="${file}" style="flex: ${width}"><img src="${file}" alt="${name} ${look}" loading="lazy"></a>`;
  });
  return `<h2>${name}</h2>\n<section>${pictures.join('')}</section>`;
}
