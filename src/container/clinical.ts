/*
 * Builds the clinical use cases once, on loading, over the shared foundation and agenda; the
 * signed-in user is read at each call instead.
 */
import { buildClinicalUseCases } from '@/clinical/container.ts';
import { encountersUseCases } from './encounters.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation, agenda, authService } = foundationContainer;

export const {
  agendaUseCases,
  vacinasUseCases,
  reproductionFichas,
  hospitalizations,
  stayBilling,
  wardsAndBeds,
} = buildClinicalUseCases(foundation, {
  agenda,
  encountersUseCases,
  getCurrentUser: () => authService.getCurrentUserSnapshot(),
});
