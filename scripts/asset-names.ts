import pdfRenderer from 'pdfjs-dist/package.json' with { type: 'json' };

/**
 * Devices keep these files for ever, so each name stands for one content. The renderer of PDFs asks for its files by
 * their own names: there the folder's name tells the versions apart.
 */
export function assetFileNames({ originalFileNames: [file = ''] }: { originalFileNames: string[] }): string {
  return file.includes('pdfjs-dist')
    ? `assets/pdf-renderer-${pdfRenderer.version}/[name][extname]`
    : 'assets/[name]-[hash][extname]';
}
