/*
 * Lays out the buttons of an open record according to its mode and the width of the screen. While
 * viewing, "Editar" is the way on; in the other modes it gives way to "Salvar" and "Cancelar".
 * Going back, editing and cancelling call the record directly, whereas saving goes through the
 * form.
 */
import { ArrowLeft } from 'lucide-react';
import { useEffect } from 'react';
import {
  ActionBar,
  Button,
  Divider,
  FootBar,
  focusFirstField,
  IconButton,
  Menu,
  type MenuItem,
} from '@/ui/index.ts';
import { toButton } from './record-foot.tsx';
import { useIsPhone } from './window-width.ts';

/**
 * The little that the foot needs of an open record, so that records of different types fit.
 */
interface RecordActionsProps {
  record: {
    readonly mode: string;
    readonly form: { readonly saving: boolean };
    back: () => unknown;
    edit: () => unknown;
    cancel: () => unknown;
  };
  /** Of the form that "Salvar" sends. */
  formId: string;
  backLabel?: string;
  harmless?: readonly MenuItem[];
  destructive?: readonly MenuItem[];
}

/** The foot of an open record. On a phone only the next step shows, the rest lies in a menu. */
export function RecordActions(props: RecordActionsProps) {
  const { record, formId, backLabel = 'Voltar', harmless = [], destructive = [] } = props;
  const isPhone = useIsPhone();
  const isViewing = record.mode === 'view';
  // Runs after the change of mode has been rendered, when the form can be found by its id. Only
  // "edit" moves the focus, not "create".
  useEffect(() => {
    // "Editar" can't be pressed again, and loses the focus. On a touch screen the keyboard would cover the record.
    const isTouched = window.matchMedia('(pointer: coarse)').matches;
    if (record.mode === 'edit' && !isTouched) focusFirstField(document.getElementById(formId));
  }, [record.mode, formId]);
  // Primary on a phone, where it stands without "Salvar"; on wider screens both show, and only
  // "Salvar" is primary. There the buttons keep their places and are disabled by mode instead of
  // being swapped.
  const edit = (
    <Button tone={isPhone ? 'primary' : 'secondary'} disabled={!isViewing} onClick={record.edit}>
      Editar
    </Button>
  );
  // Stands outside the form and is tied to it by `formId`: pressing it submits that form, so the
  // saving itself happens in the form's submit handler. A wrong id would leave the button without
  // effect.
  const save = (
    <Button tone="primary" type="submit" form={formId} disabled={isViewing} loading={record.form.saving}>
      Salvar
    </Button>
  );
  const cancel = (
    <Button disabled={isViewing} onClick={record.cancel}>
      Cancelar
    </Button>
  );
  // Destructive actions come last in the phone's menu, as they stand apart at the end of the wide
  // foot.
  const further = [...harmless, ...destructive];
  if (isPhone) {
    return (
      <FootBar>
        <IconButton icon={<ArrowLeft className="icon icon--20" />} label={backLabel} onClick={record.back} />
        {isViewing ? (
          edit
        ) : (
          <>
            {cancel}
            {save}
          </>
        )}
        {record.mode !== 'create' && further.length > 0 && <Menu label="Mais ações" items={further} />}
      </FootBar>
    );
  }
  return (
    <FootBar
      end={
        <ActionBar>
          {isViewing && destructive.length > 0 && <Divider />}
          {destructive.map(toButton)}
        </ActionBar>
      }
    >
      <Button tone="ghost" icon={<ArrowLeft className="icon" />} onClick={record.back}>
        {backLabel}
      </Button>
      {edit}
      {save}
      {cancel}
      {harmless.map(toButton)}
    </FootBar>
  );
}
