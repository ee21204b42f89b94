/*
 * A button that opens the admission form, disabled for a user who may not edit, with the reason as
 * its title.
 */
import { Plus } from 'lucide-react';
import { Button } from '@/ui/index.ts';
import type { HospitalState } from './use-hospital-state.ts';

export function AdmitButton({ screen, tone }: { screen: HospitalState; tone?: 'primary' }) {
  return (
    <Button
      tone={tone}
      icon={<Plus className="icon" />}
      disabled={!screen.canEdit}
      title={screen.canEdit ? undefined : 'Sem permissão para admitir internação.'}
      onClick={screen.openAdmission}
    >
      Nova internação
    </Button>
  );
}
