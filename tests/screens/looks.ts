/**
 * Says where pictures go and in which looks they are taken. A look's name is also its file's name,
 * and documents are taken in the first one only.
 */
export const PICTURES_FOLDER = '.screens';

export interface Look {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly theme: 'light' | 'dark';
}

const DESKTOP = { width: 1440, height: 900 };
const PHONE = { width: 390, height: 844 };

/** Each picture is taken in all of these. */
export const LOOKS = [
  { name: '1440-light', theme: 'light', ...DESKTOP },
  { name: '1440-dark', theme: 'dark', ...DESKTOP },
  { name: '390-light', theme: 'light', ...PHONE },
  { name: '390-dark', theme: 'dark', ...PHONE },
] as const satisfies readonly Look[];
