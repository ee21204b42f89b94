/*
 * Builds the visits' use cases once over the shared foundation, for other container modules to
 * import.
 */
import { buildEncountersUseCases } from '@/encounters/domain/container.ts';
import { foundationContainer } from './foundation-container.ts';

const { foundation } = foundationContainer;

export const { encountersUseCases } = buildEncountersUseCases(foundation);
