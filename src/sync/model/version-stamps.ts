import { storedFields } from '@/lib/values.ts';

/*
 * Each changed part of a record bears the stamp of its last change. Each device's latest stamp also stands under the
 * device's own id: this tells whose changes a version has seen, whatever their clocks said.
 */
export type PartStamps = Readonly<Record<string, string>>;

export interface StampedVersion {
  readonly fieldHlc?: PartStamps | undefined;
}

/** Readers of records that name each field need to know nothing of them. */
export function keepStamps<Row, Entity extends object>(read: (record: Row) => Entity) {
  return (record: Row): Entity => {
    const entity = read(record);
    const { fieldHlc } = storedFields<StampedVersion>(record);
    return fieldHlc === undefined || 'fieldHlc' in entity ? entity : { ...entity, fieldHlc };
  };
}

export function addStamp(
  stamps: PartStamps,
  stamp: string,
  parts: readonly string[],
): Record<string, string> {
  return { ...stamps, ...Object.fromEntries(parts.map((part) => [part, stamp])), [deviceOf(stamp)]: stamp };
}

/**
 * For a part that was made of both versions: with the stamp of one of them it would count as that one alone. The new one
 * is the same on every device.
 */
export function stampJoinedPart(stamps: PartStamps, part: string): Record<string, string> {
  return addStamp(stamps, `${stamps[part] ?? ''}+`, [part]);
}

/** What the device changed counts as changed once more. */
export function renewStamps(stamps: PartStamps, stamp: string): Record<string, string> {
  const ofDevice = Object.entries(stamps).filter(([, earlier]) => deviceOf(earlier) === deviceOf(stamp));
  return addStamp(
    stamps,
    stamp,
    ofDevice.map(([part]) => part),
  );
}

export function hasSeen(stamps: PartStamps, stamp: string): boolean {
  return (stamps[deviceOf(stamp)] ?? '') >= stamp;
}

/** Whether whoever wrote the version knew all that the other one says. */
export function hasSeenAllOf({ fieldHlc: seen = {} }: StampedVersion, other: StampedVersion): boolean {
  return Object.values(other.fieldHlc ?? {}).every((stamp) => hasSeen(seen, stamp));
}

/** Whether it was written by a program that notes whose changes a version has seen. */
export function hasSeenAny({ fieldHlc }: StampedVersion): boolean {
  return Object.keys(fieldHlc ?? {}).some((name) => name.startsWith(':'));
}

/** As earlier programs stamp. */
export function withoutSeen(stamps: PartStamps): PartStamps {
  return Object.fromEntries(Object.entries(stamps).filter(([name]) => !name.startsWith(':')));
}

/** Stamps are ordered as texts. */
export function latestStamp(stamps: readonly string[]): string {
  return stamps.toSorted().at(-1) ?? '';
}

/** Begins with a colon, as no field does. */
function deviceOf(stamp: string): string {
  return `:${stamp.split(':').slice(2).join(':')}`;
}
