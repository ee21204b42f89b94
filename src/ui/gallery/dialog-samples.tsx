/*
 * Renders buttons that open a form, a notice, a long result and a confirmation. One state value
 * tells which of the first three is open, and a separate flag opens the confirmation, which can
 * therefore lie over the form. Closing the form asks for confirmation first: cancelling returns to
 * the form, confirming closes both, one after the other. Saving checks two fields and either shows
 * their errors or closes the form with a toast.
 */
import { useState } from 'react';
import { Button } from '../buttons/button.tsx';
import { Menu } from '../buttons/menu.tsx';
import { ConfirmDialog } from '../dialogs/confirm-dialog.tsx';
import { DialogForm } from '../dialogs/dialog-form.tsx';
import { Modal } from '../dialogs/modal.tsx';
import { Input } from '../fields/input.tsx';
import { showToast } from '../toasts/toast-bus.ts';
import { Sample } from './sample.tsx';

/**
 * The number makes each line distinct, from "Parâmetro 1" to "Parâmetro 40", which matters because
 * the text itself is the React key.
 */
const RESULTS = Array.from(
  { length: 40 },
  (_, place) => `Parâmetro ${place + 1}: dentro do intervalo de referência.`,
);

export function DialogSamples() {
  // One value for three dialogs keeps two of them from being open together: the button in the
  // result's footer sets 'form', which closes the result in the same update.
  const [opened, setOpened] = useState<'form' | 'notice' | 'result' | null>(null);
  const [isDiscarding, setIsDiscarding] = useState(false);
  const [name, setName] = useState('');
  // Hides the browser's global `document` within this component.
  const [document, setDocument] = useState('');
  const [errors, setErrors] = useState<{ name?: string; document?: string }>({});

  function save() {
    // A filled field gives `false` here, and spreading `false` adds no key. With a name but no
    // CPF, `found` has the key `document` alone.
    const found = {
      ...(!name && { name: 'Informe o nome do cliente.' }),
      ...(!document && { document: 'Informe o CPF.' }),
    };
    // Set even when nothing was found, so that messages from an earlier attempt go away.
    setErrors(found);
    if (Object.keys(found).length > 0) return;
    showToast('Cliente cadastrado.', 'success');
    setOpened(null);
  }

  return (
    <Sample title="Diálogos">
      <div className="gallery__line">
        <Button onClick={() => setOpened('form')}>Cadastrar cliente</Button>
        <Button tone="danger" onClick={() => setIsDiscarding(true)}>
          Excluir cliente
        </Button>
        <Button onClick={() => setOpened('notice')}>Abrir aviso</Button>
        <Button onClick={() => setOpened('result')}>Ver laudo</Button>
      </div>
      <DialogForm
        open={opened === 'form'}
        title="Cadastrar novo cliente"
        description="Criação rápida para uso dentro do atendimento."
        errors={errors}
        saveLabel="Continuar"
        onSave={save}
        onClose={() => setIsDiscarding(true)}
      >
        <Input
          className="c12"
          label="Nome / Razão social"
          required
          placeholder="Nome completo ou razão social"
          value={name}
          error={errors.name}
          onChange={(event) => {
            setName(event.target.value);
            // Takes the key out altogether and keeps the other errors: the message goes with the
            // first change, without waiting for the next save.
            setErrors(({ name: _mended, ...others }) => others);
          }}
        />
        <Input
          label="CPF"
          placeholder="000.000.000-00"
          value={document}
          error={errors.document}
          onChange={(event) => setDocument(event.target.value)}
        />
        <Input label="Telefone" placeholder="(11) 99999-9999" />
      </DialogForm>
      <Modal
        open={opened === 'notice'}
        title="Manutenção"
        showCloseButton={false}
        onClose={() => setOpened(null)}
      >
        <p>Sem nada que receba o foco.</p>
      </Modal>
      <Modal
        open={opened === 'result'}
        title="Hemograma completo"
        description="Trovão da Serra · 12/03/2026"
        size="lg"
        toolbar={
          <Menu
            label="Ações do laudo"
            items={[{ label: 'Imprimir', onSelect: () => showToast('Imprimir') }]}
          />
        }
        onClose={() => setOpened(null)}
        footer={<Button onClick={() => setOpened('form')}>Cadastrar responsável</Button>}
      >
        {RESULTS.map((result) => (
          <p key={result}>{result}</p>
        ))}
      </Modal>
      <ConfirmDialog
        open={isDiscarding}
        title="Descartar cadastro?"
        description="O cadastro em criação será descartado e os dados preenchidos serão perdidos."
        confirmLabel="Descartar"
        onCancel={() => setIsDiscarding(false)}
        onConfirm={() => {
          // The dialog below goes first: the focus must still find its way back to the page.
          setOpened(null);
          // React puts updates from one handler into one render, which would close both dialogs
          // together. The timer moves this one into a later render.
          setTimeout(() => setIsDiscarding(false), 50);
        }}
      />
    </Sample>
  );
}
