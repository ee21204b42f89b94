/*
 * Shows a form of 100 fields for trying out how forms save and how their text is kept. A save
 * hands its changes to "Enviado" and then waits on a promise that the buttons "Aceitar" and
 * "Recusar" settle. The page offers a button to open the form, or opens it directly with the text
 * that was left behind.
 */
import '@/ui/styles/index.css';
import { type FormEvent, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { AppStateProvider } from '@/app/app-state.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useFormLeftBehind } from '@/app/kept-form.ts';
import { useRecordForm } from '@/app/record-form.ts';
import { formatCep } from '@/lib/input-masks.ts';
import { answer, refuseErrors } from '@/lib/refusal.ts';
import { Button, FormErrorSummary, FormGrid, ToastStack } from '@/ui/index.ts';

const asked = new URLSearchParams(window.location.search);
const NOTES = Array.from({ length: 100 }, (_, place) => `Nota ${place + 1}`);

const NUMBERS = ['Nota 3', 'Nota 4'];

const createForm = (): Record<string, string> => Object.fromEntries(NOTES.map((note) => [note, '']));

/** A form as long as a visit's, whose saves end when a button is pressed: "?staysOpen=1&name=visit". */
function LongForm({ typed }: { typed: unknown }) {
  // Earlier sends are kept, so a change sent twice shows up as two entries.
  const [sent, setSent] = useState<string[]>([]);
  // The function sits in an object because React would call a bare one as an updater. Before the
  // first save there is none, and both buttons do nothing.
  const [running, setRunning] = useState<{ end: (error?: string) => void }>();
  const name = asked.get('name');
  // Without "name" in the address the option is left out altogether. For "staysOpen" its presence
  // counts, whatever the value.
  const form = useRecordForm({
    ...(name && { name }),
    createForm,
    typed,
    staysOpen: asked.has('staysOpen'),
  });

  function save(event: FormEvent) {
    event.preventDefault();
    form.save((changes) => {
      setSent((earlier) => [...earlier, JSON.stringify(changes)]);
      return answer(async () => {
        // "Aceitar" ends this without an error; "Recusar" ends it with "Recusado.", which is then
        // laid to "Nota 2".
        const error = await new Promise<string | undefined>((end) => setRunning({ end }));
        refuseErrors({ 'Nota 2': error });
        return {};
      });
    }, 'Falhou.');
  }

  return (
    <form onSubmit={save} noValidate>
      <FormErrorSummary errors={form.errors} />
      <FormGrid>
        {NOTES.map((note) => (
          <TextField
            key={note}
            {...form.field(note)}
            className="c3"
            label={note}
            inputMode={NUMBERS.includes(note) ? 'decimal' : 'text'}
            {...(note === 'Nota 5' && { mask: formatCep })}
          />
        ))}
      </FormGrid>
      <Button type="submit">Salvar</Button>
      <Button onClick={() => running?.end()}>Aceitar</Button>
      <Button onClick={() => running?.end('Recusado.')}>Recusar</Button>
      <output aria-label="Enviado">{sent.join('; ')}</output>
      <output aria-label="A salvar">{JSON.stringify(form.changes)}</output>
    </form>
  );
}

function Page() {
  const [opened, setOpened] = useState<{ typed: unknown }>();
  // "visit" must equal the name given in the address, or text kept by the form would not be found
  // here. Once the form is open there is nothing to look up.
  useFormLeftBehind('visit', opened ? undefined : async () => undefined, (_edited, typed) =>
    setOpened({ typed }),
  );
  return opened ? <LongForm {...opened} /> : <Button onClick={() => setOpened({ typed: {} })}>Abrir</Button>;
}

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <AppStateProvider>
      <Page />
      <ToastStack />
    </AppStateProvider>,
  );
}
