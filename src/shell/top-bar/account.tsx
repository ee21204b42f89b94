import { LogOut } from 'lucide-react';
import { useCurrentUser } from '@/app/app-state.tsx';
import { LEGACY_ROLE_LABELS } from '@/identity/model/permissions.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';
import { useAuth } from '@/identity/widgets/use-auth.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import { Button } from '@/ui/index.ts';
import { DensityToggle, ThemeToggle } from './display-settings.tsx';

/** "Dra. Helena Prado", and below it "Master · CRMV-SP 21448". */
export function AccountName({ user }: { user: UserSnapshot }) {
  const name = firstNonBlankText(user.fullName, user.login, 'Usuário');
  const meta = [roleLabel(user.role), user.crmv.trim()].filter(Boolean).join(' · ');
  return (
    <div className="erp-account" title={`${name} — ${meta}`}>
      <b>{name}</b>
      <span>{meta}</span>
    </div>
  );
}

export function SignOutButton() {
  const { logout } = useAuth();
  return (
    <Button tone="ghost" icon={<LogOut className="icon" />} onClick={logout}>
      Sair
    </Button>
  );
}

/** At the foot of the drawer, near the thumb: there the top bar has no room for any of it. */
export function AccountFoot() {
  const { user } = useCurrentUser();
  return (
    <>
      {user && <AccountName user={user} />}
      <DensityToggle />
      <ThemeToggle />
      <SignOutButton />
    </>
  );
}

/** Servers send role codes that this version may not know yet. */
function roleLabel(role: string): string {
  return isKeyOf(LEGACY_ROLE_LABELS, role) ? LEGACY_ROLE_LABELS[role] : firstNonBlankText(role, 'Usuário');
}
