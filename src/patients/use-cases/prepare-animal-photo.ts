/*
 * Turns away what isn't an image by its declared type, has the rest compressed, and gives each
 * refusal or failure as an `error` text.
 */
import { failureMessage } from '@/lib/failures.ts';
import { compressAnimalPhoto } from '@/platform/images.ts';

export type PreparedPhoto = { file: File } | { error: string };

/** Makes a chosen file fit to be an animal's photo. */
export async function prepareAnimalPhoto(file: File, maxBytes: number): Promise<PreparedPhoto> {
  if (!file.type.startsWith('image/')) return { error: 'Selecione um arquivo de imagem válido.' };
  try {
    const photo = await compressAnimalPhoto(file, maxBytes);
    // Compression may still end above the limit, so its result is measured; exactly `maxBytes`
    // passes.
    if (photo.file.size <= maxBytes) return { file: photo.file };
    const maxKilobytes = Math.round(maxBytes / 1024);
    return { error: `Imagem muito grande mesmo após otimização (máx ${maxKilobytes} KB).` };
  } catch (error) {
    const message = failureMessage(error);
    return { error: message || 'Falha ao processar a imagem selecionada.' };
  }
}
