import { useEffect } from 'react';
import { useAppField, useAppStateOperations } from '@/app/app-state.tsx';
import { readModuleFromLocation, replaceModuleRoute } from '@/app/module-urls.ts';
import type { RouteKey } from '@/app/modules.ts';
import { canRoute } from '@/identity/model/permission-checks.ts';
import type { UserSnapshot } from '@/identity/model/user.ts';

/** The module that the address asks for, or the dashboard; the address then names the one that is shown. */
export function useShownModule(): RouteKey {
  const { setActiveModule } = useAppStateOperations();
  const activeModule = useAppField('activeModule');
  const currentUser = useAppField('currentUser');

  useEffect(() => {
    const follow = () => {
      const asked = readModuleFromLocation(window.location);
      setActiveModule(asked);
      // A refused module that is asked for again changes no state: only this corrects the address.
      nameInAddress(chooseModule(currentUser, asked));
    };
    window.addEventListener('hashchange', follow);
    window.addEventListener('popstate', follow);
    return () => {
      window.removeEventListener('hashchange', follow);
      window.removeEventListener('popstate', follow);
    };
  }, [currentUser, setActiveModule]);

  useEffect(() => nameInAddress(chooseModule(currentUser, activeModule)), [currentUser, activeModule]);

  return chooseModule(currentUser, activeModule);
}

function chooseModule(user: UserSnapshot | null, asked: RouteKey): RouteKey {
  return user && !canRoute(user, asked) ? 'dashboard' : asked;
}

function nameInAddress(route: RouteKey): void {
  replaceModuleRoute(route, window.history, window.location);
}
