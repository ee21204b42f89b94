/*
 * Shows the legal documents in a modal without a close button, which Escape doesn't close, and
 * records the user's consent. Ticking the card enables the button, and the button runs accept,
 * which stores the acceptance and only then calls onAccepted. A failed recording is logged and
 * shown above the text, and the tick stays in place for another try.
 */
import { useEffect, useRef, useState } from 'react';
import { legalAcceptances } from '@/container/index.ts';
import { getUserAgent } from '@/platform/page.ts';
import { Button, CheckboxCard, ErrorState, Modal } from '@/ui/index.ts';
import { createLegalDocuments } from './legal-documents.ts';
import { legalAcceptanceLogger } from './log.ts';
import './legal.css';

export interface AcceptanceDialogProps {
  userLogin: string;
  onAccepted: () => void;
}

/**
 * Built when this module is first imported, which the gate does only for somebody who still has to
 * accept. Renders share the result.
 */
const DOCUMENTS = createLegalDocuments();

export function AcceptanceDialog({ userLogin, onAccepted }: AcceptanceDialogProps) {
  const [hasAgreed, setHasAgreed] = useState(false);
  const [isSubmitting, setIsSubmitting] = useState(false);
  const [errorText, setErrorText] = useState('');

  async function accept() {
    setIsSubmitting(true);
    // Takes away the message of an earlier attempt, so that it doesn't stand there while the new
    // one runs.
    setErrorText('');
    try {
      await legalAcceptances.recordLegalAcceptance({ acceptedByEmail: userLogin, userAgent: getUserAgent() });
      // Reached only after the acceptance is stored. isSubmitting stays true on this path, since
      // the gate answers onAccepted by removing the dialog; only a failure unlocks the card again.
      onAccepted();
    } catch (error) {
      legalAcceptanceLogger.error('Falha ao registrar o aceite legal.', { error });
      setErrorText('Não foi possível registrar o aceite. Tente novamente.');
      setIsSubmitting(false);
    }
  }

  return (
    <Modal
      open
      role="alertdialog"
      size="lg"
      title="Termos de Uso e Política de Privacidade"
      description="Para continuar, leia e aceite os documentos abaixo. O aceite fica registrado com a data e a versão dos documentos."
      showCloseButton={false}
      closeOnEscape={false}
      // Above the text, which may be scrolled to its end.
      toolbar={errorText && <ErrorState title={errorText} />}
      footer={
        <div className="legal-consent">
          <CheckboxCard checked={hasAgreed} onChange={setHasAgreed} disabled={isSubmitting}>
            Li e concordo com os Termos de Uso e com a Política de Privacidade.
          </CheckboxCard>
          <Button tone="primary" disabled={!hasAgreed} loading={isSubmitting} onClick={accept}>
            {isSubmitting ? 'Registrando...' : 'Aceitar e continuar'}
          </Button>
        </div>
      }
    >
      <LegalText />
    </Modal>
  );
}

function LegalText() {
  const text = useRef<HTMLElement>(null);
  // Once, after mounting: a later render, such as the one after a tick, must not pull the focus
  // back to the text.
  useEffect(() => text.current?.focus(), []);

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: without the focus the keyboard could not scroll the text
    <section ref={text} className="legal-text" aria-label="Documentos para leitura" tabIndex={0}>
      {DOCUMENTS.map(({ type, title, version, summary, sections }) => (
        <article key={type}>
          <header>
            <h3>{title}</h3>
            <span>Versão {version}</span>
          </header>
          <p>{summary}</p>
          {sections.map(({ heading, paragraphs }) => (
            <section key={heading}>
              <h4>{heading}</h4>
              {paragraphs.map((paragraph) => (
                <p key={paragraph}>{paragraph}</p>
              ))}
            </section>
          ))}
        </article>
      ))}
    </section>
  );
}
