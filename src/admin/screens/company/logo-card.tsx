/*
 * Shows one logo of the company form and lets the user replace or remove it. The logo itself lives
 * in the form, reached through value and onChange, and only the error text is kept here. A chosen
 * file goes through readCompanyLogoFile, and the result waits in the form until the user saves.
 */
import { useRef, useState } from 'react';
import type { CompanyLogo } from '@/admin/model/company-logo.ts';
import { attempt } from '@/app/outcomes.ts';
import type { BoundField } from '@/app/record-form.ts';
import { formatFileSize } from '@/lib/formats.ts';
import { ActionBar, Button, HiddenFileInput, StatusMark, showToast } from '@/ui/index.ts';
import { LOGO_FILE_TYPES, readCompanyLogoFile } from './logo-file.ts';

interface LogoCardProps extends BoundField<CompanyLogo | null> {
  title: string;
  /** What the messages call it. */
  name: string;
  /**
   * Passed on when the file is read, where it asks for the plain border to be cut off.
   */
  isForTopBar?: boolean;
}

/** A logo is stored with the rest of the form. */
export function LogoCard({ title, name, isForTopBar = false, value: logo, onChange }: LogoCardProps) {
  // The visible button clicks the hidden file input through this ref.
  const picker = useRef<HTMLInputElement>(null);
  const [error, setError] = useState('');

  async function choose(file: File) {
    // Clears the message of an earlier file before the new one is read.
    setError('');
    const chosen = await attempt(
      () => readCompanyLogoFile(file, isForTopBar),
      'Não foi possível ler o arquivo escolhido.',
      undefined,
      setError,
    );
    // The reason is already on the card through setError, and the logo chosen before stays in the
    // form.
    if (!chosen) return;
    onChange(chosen);
    showToast(`${name} carregada. Clique em Salvar para persistir.`, 'success');
  }

  function remove() {
    setError('');
    // Null is the form's value for no logo; it also disables the remove button.
    onChange(null);
    showToast(`${name} removida. Clique em Salvar para persistir.`);
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a picture with its buttons, not a group of fields
    <div className="c6 company-logo" role="group" aria-label={title}>
      <div className="company-logo__preview">
        {logo?.content ? <img src={logo.content} alt={title} /> : <span>Sem arquivo selecionado</span>}
      </div>
      <div className="company-logo__text">
        <h4>{title}</h4>
        <p>
          {logo
            ? `${logo.fileName} • ${formatFileSize(logo.size)}`
            : 'Selecione um arquivo de identidade visual.'}
        </p>
        <p className="muted">Formatos: PNG, JPG, WEBP, SVG. Limite: 2 MB.</p>
        {error && (
          <p role="alert">
            <StatusMark tone="danger">{error}</StatusMark>
          </p>
        )}
        <ActionBar>
          <Button size="sm" onClick={() => picker.current?.click()}>
            Escolher arquivo
          </Button>
          <Button size="sm" tone="ghost" disabled={!logo} onClick={remove}>
            Remover
          </Button>
        </ActionBar>
      </div>
      <HiddenFileInput triggerRef={picker} accept={LOGO_FILE_TYPES} onChange={choose} />
    </div>
  );
}
