import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';

export interface PrintedLine {
  text: string;
  /** Millimetres from the sheet's upper left corner to the line's beginning and to its foot. */
  left: number;
  right: number;
  top: number;
}

const MM_PER_POINT = 25.4 / 72;

/** The lines of text on each sheet of a PDF, from top to bottom. */
export async function readPdfPages(pdf: Uint8Array): Promise<PrintedLine[][]> {
  const task = getDocument({ data: new Uint8Array(pdf), verbosity: 0 });
  const document = await task.promise;
  const pages: PrintedLine[][] = [];
  for (let number = 1; number <= document.numPages; number += 1) {
    const page = await document.getPage(number);
    const { height } = page.getViewport({ scale: 1 });
    const { items } = await page.getTextContent();
    const lines = items.flatMap((item): PrintedLine[] => {
      if (!('str' in item) || item.str.trim() === '') return [];
      const [, , , , x, y] = item.transform;
      return [
        {
          text: item.str,
          left: x * MM_PER_POINT,
          right: (x + item.width) * MM_PER_POINT,
          top: (height - y) * MM_PER_POINT,
        },
      ];
    });
    pages.push(lines.sort((a, b) => a.top - b.top));
  }
  await task.destroy();
  return pages;
}
