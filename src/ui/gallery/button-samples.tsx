/*
 * Renders samples of buttons, menus and navigation controls with fixed Portuguese texts. The
 * button part draws one line per tone from a shared list and has one button with an asynchronous
 * handler, whose presses are counted on screen. The navigation part keeps one selected id for each
 * control, so that it can be operated like on a real screen. Menu entries do nothing but show a
 * toast, and no data leaves the page.
 */
import { Ellipsis, Pencil, Plus, RefreshCw, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button, type ButtonTone } from '../buttons/button.tsx';
import { IconButton } from '../buttons/icon-button.tsx';
import { Menu } from '../buttons/menu.tsx';
import { WhatsAppIcon } from '../icons.tsx';
import { Segments } from '../navigation/segments.tsx';
import { Steps } from '../navigation/steps.tsx';
import { Tabs } from '../navigation/tabs.tsx';
import { showToast } from '../toasts/toast-bus.ts';
import { Sample } from './sample.tsx';

/**
 * Each pair gives one line in this order, with the tone as its React key, so a tone may stand here
 * once. The compiler rejects an unknown tone but doesn't notice a missing one: a tone added to
 * `ButtonTone` has to be added here by hand.
 */
const TONES: [ButtonTone, string][] = [
  ['secondary', 'Secundário'],
  ['primary', 'Primário'],
  ['ghost', 'Discreto'],
  ['danger', 'Perigo'],
];

export function ButtonSamples() {
  const [presses, setPresses] = useState(0);

  // The press is counted before the wait, so the number beside the button changes at once, while
  // the promise handed back to the button stays pending for two seconds. The updater form counts
  // from the latest state: two presses from 0 make 2, even if both come before a new render.
  async function refresh() {
    setPresses((count) => count + 1);
    await new Promise((resolve) => setTimeout(resolve, 2000));
  }

  return (
    <>
      <Sample title="Botões">
        {TONES.map(([tone, name]) => (
          <div key={tone} className="gallery__line">
            <span>{name}</span>
            <Button tone={tone} size="sm">
              Salvar
            </Button>
            <Button tone={tone}>Salvar</Button>
            <Button tone={tone} size="lg">
              Salvar
            </Button>
            <Button tone={tone} loading>
              Salvando…
            </Button>
            <Button tone={tone} disabled>
              Salvar
            </Button>
          </div>
        ))}
        <div className="gallery__line">
          <Button icon={<RefreshCw className="icon" />} onClick={refresh}>
            Atualizar lista
          </Button>
          <output>{presses} atualizações</output>
          <IconButton icon={<WhatsAppIcon className="icon--20" />} label="Enviar WhatsApp" />
          <Menu
            label="Mais ações"
            icon={<Ellipsis className="icon icon--20" />}
            items={[
              { label: 'Editar', icon: <Pencil className="icon" />, onSelect: () => showToast('Editar') },
              { label: 'Duplicar', icon: <Plus className="icon" />, disabled: true, onSelect: () => {} },
              {
                label: 'Excluir',
                icon: <Trash2 className="icon" />,
                tone: 'danger',
                onSelect: () => showToast('Excluir'),
              },
            ]}
          />
        </div>
      </Sample>
      <NavigationSamples />
    </>
  );
}

/**
 * Kept apart from the buttons so that its state changes don't render them again.
 */
function NavigationSamples() {
  // The ids in the list below must come from this union, as `setTab` receives the chosen id
  // directly.
  const [tab, setTab] = useState<'record' | 'animals' | 'encounters'>('record');
  const [period, setPeriod] = useState<'day' | 'week' | 'month'>('day');
  // Starts at the second step of the list, after one that is done. Choosing a step moves `current`
  // alone; the `state` of each step is fixed below and doesn't follow from it.
  const [step, setStep] = useState<'client' | 'clinical' | 'items' | 'identification'>('client');
  return (
    <Sample title="Abas, segmentos e etapas">
      <Tabs
        label="Partes da ficha"
        selected={tab}
        onSelect={setTab}
        tabs={[
          { id: 'record', label: 'Cadastro' },
          { id: 'animals', label: 'Animais' },
          { id: 'encounters', label: 'Atendimentos' },
        ]}
      />
      <div className="gallery__line" />
      <Segments
        label="Período"
        value={period}
        onChange={setPeriod}
        options={[
          { value: 'day', label: 'Dia' },
          { value: 'week', label: 'Semana' },
          { value: 'month', label: 'Mês' },
        ]}
      />
      <div className="gallery__line" />
      <Steps
        label="Etapas do atendimento"
        current={step}
        onSelect={setStep}
        steps={[
          { id: 'identification', title: 'Identificação', detail: 'Data definida', state: 'done' },
          { id: 'client', title: 'Cliente/Animal', detail: '1 animal vinculado', state: 'done' },
          { id: 'clinical', title: 'Dados Clínicos', detail: 'Opcional neste fluxo', state: 'optional' },
          { id: 'items', title: 'Itens', detail: 'Obrigatório para finalizar', state: 'pending' },
        ]}
      />
    </Sample>
  );
}
