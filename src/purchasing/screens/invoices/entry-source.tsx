/*
 * Lets the user choose between an XML invoice and manual entry, and hands a chosen file over for
 * analysis. The origin lives in the shared `ENTRY` work, while the file is only local state.
 * Choosing a file starts nothing yet: `onAnalyze` runs when the second button is pressed, which
 * needs a file and no analysis under way.
 */
import { useRef, useState } from 'react';
import type { PurchaseDocumentOrigin } from '@/purchasing/model/document.ts';
import { Button, Field, HiddenFileInput, Segments } from '@/ui/index.ts';
import { ENTRY } from './entry-work.ts';

const ORIGINS = [
  { value: 'xml_nfe', label: 'NF-e XML' },
  { value: 'manual', label: 'Entrada manual' },
] as const;

interface EntrySourceProps {
  origin: PurchaseDocumentOrigin;
  isAnalyzing: boolean;
  onAnalyze: (file: File) => void;
}

/** Where the next invoice comes from. */
export function EntrySource({ origin, isAnalyzing, onAnalyze }: EntrySourceProps) {
  // Points at the hidden file input, which the visible button clicks on the user's behalf.
  const picker = useRef<HTMLInputElement>(null);
  // Kept by this component and not by the XML part below, so switching to manual entry and back
  // still shows the chosen name.
  const [file, setFile] = useState<File | null>(null);
  return (
    <div className="invoice-source">
      <Segments
        label="Origem da entrada"
        options={ORIGINS}
        value={origin}
        onChange={(next) => ENTRY.change((work) => ({ ...work, origin: next }))}
      />
      {origin === 'xml_nfe' && (
        <>
          <Field label="Arquivo XML" htmlFor="invoice-file">
            <button
              id="invoice-file"
              type="button"
              className="erp-control invoice-file"
              onClick={() => picker.current?.click()}
            >
              <span className="invoice-file__pick">Escolher arquivo</span>
              <span className="invoice-file__name">{file?.name ?? 'Nenhum arquivo'}</span>
            </button>
          </Field>
          <HiddenFileInput triggerRef={picker} accept=".xml,text/xml" onChange={setFile} />
          <Button
            disabled={!file || isAnalyzing}
            loading={isAnalyzing}
            onClick={() => file && onAnalyze(file)}
          >
            {isAnalyzing ? 'Analisando...' : 'Analisar XML'}
          </Button>
        </>
      )}
    </div>
  );
}
