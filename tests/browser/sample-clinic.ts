/*
 * Fills an empty database in this browser with sample records, then shows the outcome and a link
 * to the application. If there is already a user, it loads nothing and says so.
 */
import { loadClinic } from '@tests/support/clinic/load-clinic.ts';
import { SAMPLE_PASSWORD } from '@tests/support/clinic/staff.ts';
import { initializeDatabase } from '@/store/opening.ts';

/** Fills this browser with a clinic to try things on: "?clients=5000&years=10" is one of ten years. */
async function fillBrowser(): Promise<string> {
  const asked = new URLSearchParams(window.location.search);
  const database = await initializeDatabase();
  if ((await database.users.count()) > 0) {
    return 'Este navegador já tem uma clínica. Abra uma janela anônima ou apague os dados do site.';
  }
  // A size missing from the address becomes 200 clients or 2 years; an empty one, as in
  // "?clients=", counts as 0.
  await loadClinic(database, {
    clients: Number(asked.get('clients') ?? 200),
    years: Number(asked.get('years') ?? 2),
  });
  return `Pronto. Entre como "marina", com a senha "${SAMPLE_PASSWORD}".`;
}

const progress = document.getElementById('progress');
const outcome = await fillBrowser();
if (progress) {
  const door = document.createElement('a');
  door.href = '/';
  door.textContent = 'Abrir o sistema';
  progress.replaceChildren(outcome, ' ', door);
}
