/*
 * Asks for the effect and the reason of one permission exception for one user and passes them to
 * setUserPermissionException. The user and the permission are fixed by the caller; only effect and
 * reason can be edited. A registered exception leads to a toast, whose wording depends on the
 * stored tenant id, and then closes the dialog.
 */
import { useState } from 'react';
import type { PermissionCode } from '@/identity/model/permission-catalog.ts';
import { getStoredTenantId } from '@/platform/device-values.ts';
import { DialogForm, Fact, Facts, Select, showToast, Textarea } from '@/ui/index.ts';
import type { UserAdministration } from './use-user-administration.ts';
import { describePermission, type PermissionEffect } from './user-security-panel.tsx';

interface PermissionExceptionDialogProps {
  userId: string;
  permissionCode: PermissionCode;
  initialEffect: PermissionEffect;
  /**
   * Its result decides what follows: truthy closes the dialog, falsy keeps it open.
   */
  setUserPermissionException: UserAdministration['setUserPermissionException'];
  onClose: () => void;
}

export function PermissionExceptionDialog(props: PermissionExceptionDialogProps) {
  const { userId, permissionCode, initialEffect, setUserPermissionException, onClose } = props;
  // The prop only seeds the state. A different initialEffect passed later to the same mounted
  // dialog wouldn't change the choice.
  const [effect, setEffect] = useState(initialEffect);
  const [reason, setReason] = useState('');
  const [isSaving, setIsSaving] = useState(false);

  async function save() {
    setIsSaving(true);
    const registered = await setUserPermissionException({ userId, permissionCode, effect, reason });
    // Comes before the check, so a refused save also frees the form. The typed reason and the
    // effect are still there for another try.
    setIsSaving(false);
    if (!registered) return;
    // The clinic's other devices don't learn of it: whoever forbids something must know.
    if (getStoredTenantId() === null) showToast('Exceção registrada com sucesso.', 'success');
    else showToast('Exceção registrada só neste aparelho.', 'warning');
    onClose();
  }

  return (
    <DialogForm
      open
      title="Registrar exceção de permissão"
      description="Use exceções apenas quando o perfil padrão não for suficiente para a operação deste usuário."
      saveLabel="Salvar exceção"
      saving={isSaving}
      onSave={save}
      onClose={onClose}
    >
      <div className="c12">
        <Facts>
          <Fact label="Permissão alvo">{describePermission(permissionCode)}</Fact>
        </Facts>
      </div>
      <Select
        className="c6"
        label="Efeito"
        options={[
          { value: 'allow', label: 'Permitir' },
          { value: 'deny', label: 'Negar' },
        ]}
        value={effect}
        onChange={(event) => setEffect(event.target.value === 'allow' ? 'allow' : 'deny')}
      />
      <Textarea
        className="c12"
        label="Motivo operacional"
        required
        rows={4}
        placeholder="Descreva por que esta exceção é necessária para a operação."
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
    </DialogForm>
  );
}
