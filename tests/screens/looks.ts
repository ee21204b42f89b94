/** The database belongs to the address: another port would have an empty clinic. */
export const PORT = 4183;
export const ORIGIN = `http://localhost:${PORT}`;
export const PICTURES_FOLDER = '.screens';

export interface Look {
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly theme: 'light' | 'dark';
}

/** Each picture is taken in all of these. */
export const LOOKS: readonly Look[] = [
  { name: '1440-light', width: 1440, height: 900, theme: 'light' },
  { name: '1440-dark', width: 1440, height: 900, theme: 'dark' },
  { name: '390-light', width: 390, height: 844, theme: 'light' },
  { name: '390-dark', width: 390, height: 844, theme: 'dark' },
];
