/*
 * Checks that nested markup is not escaped twice, and that null and false vanish while 0 is
 * printed.
 */
import { expect, it } from 'vitest';
import { html } from './markup.ts';

it('escapes every text, and keeps what was already marked up', () => {
  const name = `Haras "D'Água" <script>&`;
  const rows = ['a', '<b>'].map((cell) => html`<td>${cell}</td>`);
  expect(html`<p title="${name}">${rows}${null}${false}${0}</p>`.text).toBe(
    '<p title="Haras &quot;D&#39;Água&quot; &lt;script&gt;&amp;"><td>a</td><td>&lt;b&gt;</td>0</p>',
  );
});
