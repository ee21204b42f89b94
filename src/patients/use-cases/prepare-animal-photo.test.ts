/*
 * Checks the refusals of `prepareAnimalPhoto`, with the compression mocked so that no real picture
 * has to be decoded.
 */
import { expect, it, vi } from 'vitest';
import { prepareAnimalPhoto } from './prepare-animal-photo.ts';

/**
 * `vi.mock` is moved above the imports, so the function that its factory uses has to be hoisted
 * too.
 */
const { compressAnimalPhoto } = vi.hoisted(() => ({ compressAnimalPhoto: vi.fn() }));
vi.mock('@/platform/images.ts', () => ({ compressAnimalPhoto }));

const file = (type: string, size = 10) => new File(['x'.repeat(size)], 'a', { type });

it('refuses what is no picture, and one that stays too large', async () => {
  expect(await prepareAnimalPhoto(file('application/pdf'), 2_000_000)).toEqual({
    error: 'Selecione um arquivo de imagem válido.',
  });
  // One byte over the limit. 2,000,000 / 1024 is 1953.125, which the message rounds to 1953 KB.
  compressAnimalPhoto.mockResolvedValueOnce({ file: file('image/jpeg', 2_000_001), compressed: true });
  expect(await prepareAnimalPhoto(file('image/png'), 2_000_000)).toEqual({
    error: 'Imagem muito grande mesmo após otimização (máx 1953 KB).',
  });
  compressAnimalPhoto.mockRejectedValueOnce(new Error('Falha ao carregar a imagem selecionada.'));
  expect(await prepareAnimalPhoto(file('image/png'), 2_000_000)).toEqual({
    error: 'Falha ao carregar a imagem selecionada.',
  });
});
