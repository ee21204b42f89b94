/** How far a new clinic has come. */
export interface FirstStepsTaken {
  hasClients: boolean;
  hasAnimals: boolean;
  hasEncounters: boolean;
}
