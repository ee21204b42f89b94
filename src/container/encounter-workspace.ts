/*
 * Joins visits, patients and the agenda into one workspace, over the very instances their modules
 * export; the current user is asked for at each call.
 */
import { buildEncounterWorkspace } from '@/encounters/workspace/container.ts';
import { encountersUseCases } from './encounters.ts';
import { foundationContainer } from './foundation-container.ts';
import { animalsUseCases } from './patients.ts';

const { foundation, agenda, authService } = foundationContainer;

export const { encounterWorkspace } = buildEncounterWorkspace(foundation, {
  encountersUseCases,
  agenda,
  animalsUseCases,
  getCurrentUser: () => authService.getCurrentUserSnapshot(),
});
