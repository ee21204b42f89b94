/*
 * Holds the wording and suggestions for the kind of practice, one profile at a time for the whole
 * application. Loading reads the stored context, looks its key up among three fixed profiles and
 * writes the result to a watched value, from which components and plain functions read. Until a
 * load has found something else, the horse profile applies.
 */
import { useSyncExternalStore } from 'react';
import { appStateKV } from '@/container/index.ts';
import { storedFields } from '@/lib/values.ts';
import { WatchedValue } from '@/lib/watched-value.ts';
import { ANIMAL_SEX_LABELS, type AnimalSex } from '@/patients/model/animal.ts';

/** What kind of practice this installation serves; it changes a few words and suggestions. */
export interface VerticalProfile {
  key: string;
  appName: string;
  shortName: string;
  logoSrc: string;
  ownerTerm: string;
  /** In the order in which a form offers them. */
  sexLabels: Readonly<Record<AnimalSex, string>>;
  speciesSuggestions: readonly string[];
}

interface TenantContext {
  vertical: string;
}

/** Arrives with the installation's data; the application never writes it. */
export const TENANT_CONTEXT_KEY = 'tenant:context:v1';

const SMALL_SPECIES = ['Canino', 'Felino'];
const LARGE_SPECIES = ['Equino', 'Muar', 'Asinino', 'Bovino'];

const EQUINE: VerticalProfile = {
  key: 'equino',
  appName: 'Ostrel — Vidoda',
  shortName: 'Vidoda',
  logoSrc: '/icons/ost-logo.jpg',
  ownerTerm: 'Proprietário',
  sexLabels: { ...ANIMAL_SEX_LABELS, macho: 'Garanhão' },
  speciesSuggestions: LARGE_SPECIES,
};

const SMALL_ANIMALS: VerticalProfile = {
  key: 'pequenos_animais',
  appName: 'Ostrel',
  shortName: 'Pequenos Animais',
  logoSrc: '/icons/ost-logo-small-animals.png',
  ownerTerm: 'Tutor',
  sexLabels: ANIMAL_SEX_LABELS,
  speciesSuggestions: SMALL_SPECIES,
};

/**
 * Takes over "Tutor", the logo and the plain sex labels from the small animals; what stands after
 * the spread wins. Dogs and cats come first among its six species.
 */
const MIXED: VerticalProfile = {
  ...SMALL_ANIMALS,
  key: 'misto',
  shortName: 'Clínica Veterinária',
  speciesSuggestions: [...SMALL_SPECIES, ...LARGE_SPECIES],
};

const VERTICAL_PROFILES: readonly VerticalProfile[] = [EQUINE, SMALL_ANIMALS, MIXED];

/**
 * Takes any stored value: a key that matches no profile, such as "avestruzes", gives the horse
 * profile.
 */
function lookupVerticalProfile(key: unknown): VerticalProfile {
  return VERTICAL_PROFILES.find((profile) => profile.key === key) ?? EQUINE;
}

const currentVertical = new WatchedValue(EQUINE);

export const getTenantVerticalProfile = currentVertical.read;
export const subscribeTenantVertical = currentVertical.subscribe;

export function setTenantVertical(key: unknown): void {
  const next = lookupVerticalProfile(key);
  // Comparing by identity is enough, as the lookup hands out the same constants each time: setting
  // "misto" twice writes once.
  if (next !== currentVertical.read()) currentVertical.write(next);
}

/** Never fails: a clinic can work with the words of another kind of practice. */
export async function loadTenantVertical(): Promise<void> {
  // A failed read counts as nothing stored, so the rejection doesn't reach the caller.
  const stored = await appStateKV.get(TENANT_CONTEXT_KEY).catch(() => null);
  const { vertical } = storedFields<TenantContext>(stored);
  // Without this check a missing value would go through the lookup and turn a "misto" practice
  // back into a horse practice.
  if (vertical) setTenantVertical(vertical);
}

/**
 * Draws the component anew when the profile changes; code outside components calls
 * `getTenantVerticalProfile` instead.
 */
export function useTenantVertical(): VerticalProfile {
  return useSyncExternalStore(subscribeTenantVertical, getTenantVerticalProfile);
}
