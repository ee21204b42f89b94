/*
 * Lets somebody pick, preview and remove the signature of a user form. A picked file goes through
 * prepareSignatureImage, and the result becomes the form's value through onChange; a failure
 * becomes the field's error instead. The preview is drawn from the form's value, so it shows what
 * the form holds.
 */
import type { ChangeEvent } from 'react';
import { failureMessage } from '@/lib/failures.ts';
import { Button, InlineEmptyState, Input, showToast } from '@/ui/index.ts';
import { prepareSignatureImage } from './signature-image.ts';
import type { UserFieldsProps } from './user-edit-dialog.tsx';

export function SignatureField({ form }: UserFieldsProps) {
  const { value: signature, error, readOnly, onChange } = form.field('signature');

  async function pick({ target }: ChangeEvent<HTMLInputElement>) {
    // Taken before the input is cleared, because clearing also empties its file list.
    const file = target.files?.[0];
    // Otherwise picking the same file again would change nothing, and nothing would happen.
    target.value = '';
    // Cancelling the file chooser can leave no file; the present signature then stays.
    if (!file) return;
    try {
      const prepared = await prepareSignatureImage(file);
      // Reached only when preparation succeeded, so a rejected file leaves the earlier signature
      // in place.
      onChange(prepared.signature);
      showToast(
        prepared.optimized
          ? 'Assinatura otimizada e pronta para impressão.'
          : 'Assinatura pronta para impressão.',
        'success',
      );
    } catch (failure) {
      const message = failureMessage(failure);
      // The general text steps in when the failure yields an empty message.
      form.setErrors({ signature: message || 'Erro ao processar assinatura.' });
    }
  }

  return (
    <div className="c12 erp-signature">
      <Input
        type="file"
        accept="image/png,image/jpeg,image/webp"
        label="Assinatura digitalizada do veterinário"
        helper="A imagem é otimizada automaticamente para impressão clínica, preservando transparência quando disponível."
        error={error}
        disabled={readOnly}
        onChange={pick}
      />
      {signature ? (
        <>
          <img
            src={`data:${signature.mimeType};base64,${signature.content}`}
            alt="Prévia da assinatura digitalizada"
          />
          <Button size="sm" disabled={readOnly} onClick={() => onChange(null)}>
            Remover assinatura
          </Button>
        </>
      ) : (
        <InlineEmptyState>Nenhuma assinatura cadastrada.</InlineEmptyState>
      )}
    </div>
  );
}
