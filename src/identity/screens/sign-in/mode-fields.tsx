/*
 * Picks the group of fields for the current mode and passes its props on unchanged.
 */
import { ExistingAccountFields } from './existing-account-fields.tsx';
import { NewClinicFields } from './new-clinic-fields.tsx';
import { PasswordRecoveryFields } from './password-recovery-fields.tsx';
import type { SignIn } from './use-sign-in.ts';

export interface ModeFieldsProps {
  signIn: SignIn;
  showsPasswords: boolean;
}

/**
 * Both sign-in modes map to the same component, so switching between them keeps the inputs
 * mounted.
 */
const FIELDS_OF_MODE = {
  local: ExistingAccountFields,
  existing_remote: ExistingAccountFields,
  new_remote: NewClinicFields,
  forgot_password: PasswordRecoveryFields,
};

export function ModeFields(props: ModeFieldsProps) {
  const Fields = FIELDS_OF_MODE[props.signIn.mode];
  return <Fields {...props} />;
}
