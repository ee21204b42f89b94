import { joinPresent } from '@/lib/formats.ts';
import { firstNonBlankText } from '@/lib/values.ts';
import type { Animal } from './animal.ts';
import type { AnimalPhoto } from './animal-photo.ts';
import { type AnimalPhotoStatus, photoDisplayUrl, resolveAnimalPhotoStatus } from './animal-photo-status.ts';

/** An animal wherever it is named outside its own form; it may be known by a copied id and name alone. */
export interface AnimalIdentityView {
  animalId: string;
  nome: string;
  fotoPrincipalThumbUrl: string | null;
  fotoPrincipalAttachmentId: string | null;
  fotoStatus: AnimalPhotoStatus;
  proprietarioNome: string | null;
  registro: string | null;
  especie: string | null;
  raca: string | null;
  sexo: string | null;
  pelagem: string | null;
  photo: AnimalPhoto | null;
}

interface KnownIdentity {
  animalId?: string | undefined;
  animalName?: string | undefined;
  clientName?: string | undefined;
  photo?: AnimalPhoto | null | undefined;
}

/** The same in every kind of practice, unlike the labels of the animals screen. */
const SEX_LABELS: Readonly<Partial<Record<string, string>>> = {
  macho: 'Garanhão',
  femea: 'Fêmea',
  castrado: 'Castrado',
  femea_prenha: 'Fêmea prenha',
};

export function identitySexLabel(sex: string | undefined): string | null {
  return SEX_LABELS[sex ?? ''] ?? null;
}

/** The fallback is what the record that names the animal knows of it. */
export function toAnimalIdentity(
  animal: Animal | null | undefined,
  fallback: KnownIdentity = {},
): AnimalIdentityView {
  const photo = animal?.photo ?? fallback.photo ?? null;
  const address = photo && photoDisplayUrl(photo);
  const nome = firstNonBlankText(
    animal?.name,
    fallback.animalName,
    fallback.animalId,
    'Animal não identificado',
  );
  return {
    animalId: firstNonBlankText(animal?.id, fallback.animalId, nome),
    nome,
    fotoPrincipalThumbUrl: address,
    fotoPrincipalAttachmentId: textOrNull(photo?.storageKey, photo?.localBlobKey),
    fotoStatus: resolveAnimalPhotoStatus(photo, address !== null),
    proprietarioNome: textOrNull(animal?.clientName, fallback.clientName),
    registro: textOrNull(animal?.passport, animal?.microchip),
    especie: textOrNull(animal?.species),
    raca: textOrNull(animal?.breed),
    sexo: identitySexLabel(animal?.sex),
    pelagem: textOrNull(animal?.coat),
    photo,
  };
}

export interface NamedAnimals {
  /** Run parallel, as on an encounter; either may be the shorter one. */
  animalIds?: readonly string[] | undefined;
  animalNames?: readonly string[] | undefined;
  animals?: readonly Animal[] | undefined;
  /** For callers that keep the animals by id already. */
  animalLookup?: ReadonlyMap<string, Animal> | undefined;
  clientName?: string | undefined;
}

export function buildAnimalIdentities(named: NamedAnimals): AnimalIdentityView[] {
  const { animalIds = [], animalNames = [], animals = [], clientName } = named;
  const lookup = named.animalLookup ?? new Map(animals.map((animal) => [animal.id, animal]));
  return Array.from({ length: Math.max(animalIds.length, animalNames.length) }, (_, position) => {
    const id = firstNonBlankText(animalIds[position]);
    return toAnimalIdentity(lookup.get(id), {
      animalId: id || `animal-snapshot-${position}`,
      animalName: animalNames[position],
      clientName,
    });
  });
}

/** "Crioulo · Equino · Fêmea · Baia" */
export function formatAnimalDescriptor({ raca, especie, sexo, pelagem }: AnimalIdentityView): string {
  return joinPresent([raca, especie, sexo, pelagem]);
}

function textOrNull(...values: readonly unknown[]): string | null {
  return firstNonBlankText(...values) || null;
}
