/*
 * Edits the dosage lines of a product, one for each indication, inside the product form. The lines
 * live in the form state: each `PosologyLine` reports partial changes, and the editor merges them
 * into the line with that id through `update`. A line can also ask for a source, which opens the
 * literature dialog for it; the chosen work is written back to that same line. `DoseField` alone
 * keeps text of its own, because a number cannot hold a half-typed decimal.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import {
  ADMINISTRATION_ROUTE_LABELS,
  createEmptyPosology,
  DOSE_UNITS,
  formatDoseInput,
  getDoseUnit,
  parseDoseInput,
} from '@/catalog/model/posology.ts';
import type { Posology } from '@/catalog/model/product-record.ts';
import { changeEntry } from '@/catalog/model/shared-sale-unit.ts';
import { isWebAddress } from '@/lib/values.ts';
import { Button, InlineEmptyState, NumberedFields } from '@/ui/index.ts';
import { LiteratureDialog } from './literature-dialog.tsx';
import { useLiteratureSearch } from './use-literature-search.ts';
import './posology-editor.css';
import type { ProductFormState } from './use-product-form.ts';

/**
 * The units are their own labels; the map exists because `CodeSelect` wants codes with labels.
 */
const UNIT_LABELS = Object.fromEntries(DOSE_UNITS.map((unit) => [unit, unit]));
/**
 * The empty code lets a line go without a route.
 */
const ROUTE_LABELS = { '': 'Não especificada', ...ADMINISTRATION_ROUTE_LABELS };

export function PosologyEditor({ product }: { product: ProductFormState }) {
  // `mode` and `readOnly` are not the same: in 'view' the add button is absent, while in the other
  // modes `readOnly` merely disables it.
  const { form, readOnly, mode, update } = product;
  // The id of the line that is looking for a source; it also decides whether the dialog is open.
  // An id still points to the right line after others are removed, which a position would not.
  const [sourcedId, setSourcedId] = useState<string>();
  // Held here and not in the dialog, which is unmounted on closing: a search made for one line is
  // still there when the next line opens it.
  const literature = useLiteratureSearch();
  // Works on the form as it is when the update runs, so changes made in quick succession do not
  // overwrite each other. Adding and removing lines follow the same pattern.
  const change = (id: string, changes: Partial<Posology>) =>
    update(({ posologies }) => ({ posologies: changeEntry(posologies, id, changes) }));
  return (
    <section className="erp-form-section">
      <h3>Posologia por espécie e indicação</h3>
      <div className="posology-lines">
        <p className="erp-desc">
          Cadastre uma linha por indicação. A <strong>faixa de dose</strong> é o que permite ao receituário
          avisar quando a dose digitada estiver fora do esperado — é a guarda contra erro de vírgula.
        </p>
        {form.posologies.length === 0 && (
          <InlineEmptyState>
            Nenhuma posologia cadastrada. Sem ela o receituário continua funcionando: os campos ficam livres,
            como hoje.
          </InlineEmptyState>
        )}
        {form.posologies.map((posology, place) => (
          <PosologyLine
            key={posology.id}
            number={place + 1}
            posology={posology}
            productSpecies={form.especie.trim()}
            readOnly={readOnly}
            onChange={(changes) => change(posology.id, changes)}
            onRemove={() =>
              update(({ posologies }) => ({ posologies: posologies.filter(({ id }) => id !== posology.id) }))
            }
            onFindSource={() => setSourcedId(posology.id)}
          />
        ))}
        {mode !== 'view' && (
          <Button
            size="sm"
            icon={<Plus className="icon" />}
            disabled={readOnly}
            onClick={() =>
              update(({ posologies, especie }) => ({
                posologies: [...posologies, createEmptyPosology(especie)],
              }))
            }
          >
            Adicionar posologia
          </Button>
        )}
      </div>
      {sourcedId && (
        <LiteratureDialog
          literature={literature}
          activeIngredient={form.principioAtivo}
          species={form.especie}
          onClose={() => setSourcedId(undefined)}
          onUse={({ title, journal, url, year }) => {
            // Drops an empty part: title and journal give "Title — Journal", and a work without a
            // journal gives the title alone.
            const sourceLabel = [title, journal].filter(Boolean).join(' — ');
            // Label, address and year are replaced together, so that none of them is left over
            // from an earlier source.
            change(sourcedId, { sourceLabel, sourceUrl: url, sourceYear: year });
            setSourcedId(undefined);
          }}
        />
      )}
    </section>
  );
}

interface PosologyLineProps {
  number: number;
  posology: Posology;
  /**
   * The product's species, already trimmed. While the line still has exactly this text, typing
   * replaces it instead of adding to it.
   */
  productSpecies: string;
  readOnly: boolean;
  onChange: (changes: Partial<Posology>) => void;
  onRemove: () => void;
  onFindSource: () => void;
}

/**
 * One dosage line, without state of its own. Every edit goes up as a partial change with just the
 * field concerned. When `readOnly` is set, the line can be neither removed nor given a source from
 * the literature.
 */
function PosologyLine(props: PosologyLineProps) {
  const { number, posology, productSpecies, readOnly, onChange, onRemove, onFindSource } = props;
  // Supplies the props that the plain text fields share. The union lists just fields that hold
  // text; doses, unit and route have other types and are wired up one by one below.
  const text = (field: 'species' | 'indication' | 'frequency' | 'duration' | 'sourceLabel' | 'notes') => ({
    value: posology[field],
    readOnly,
    // The computed key makes one handler serve six fields: typing in the frequency sends {
    // frequency: value }.
    onChange: (value: string) => onChange({ [field]: value }),
  });
  return (
    <NumberedFields name="Posologia" number={number} onRemove={readOnly ? undefined : onRemove}>
      <TextField
        {...text('species')}
        // Proposed from the product's, it would become "EquinoCanino": a dog's dose for horses.
        isReplaced={posology.species === productSpecies}
        className="c3"
        label="Espécie"
        placeholder="ex.: Equino"
        helper="Vazio vale para todas as espécies."
      />
      <TextField {...text('indication')} className="c3" label="Indicação" placeholder="ex.: Cólica" />
      <DoseField
        label="Dose mínima"
        placeholder="ex.: 1,1"
        dose={posology.minMgPerKg}
        readOnly={readOnly}
        onChange={(minMgPerKg) => onChange({ minMgPerKg })}
      />
      <DoseField
        label="Dose máxima"
        placeholder="ex.: 2,2"
        dose={posology.maxMgPerKg}
        readOnly={readOnly}
        onChange={(maxMgPerKg) => onChange({ maxMgPerKg })}
      />
      <CodeSelect
        className="c2"
        label="Unidade"
        labels={UNIT_LABELS}
        value={getDoseUnit(posology)}
        readOnly={readOnly}
        onChange={(doseUnit) => onChange({ doseUnit })}
        helper="A unidade em que a fonte escreve. Não converta."
      />
      <CodeSelect
        className="c4"
        label="Via de administração"
        labels={ROUTE_LABELS}
        value={posology.route}
        readOnly={readOnly}
        onChange={(route) => onChange({ route })}
      />
      <TextField {...text('frequency')} className="c4" label="Frequência" placeholder="ex.: uma vez ao dia" />
      <TextField {...text('duration')} className="c4" label="Duração" placeholder="ex.: até 5 dias" />
      <TextField
        {...text('sourceLabel')}
        className="c9"
        label="Fonte"
        placeholder="ex.: Bula MAPA, ou o trabalho científico"
        helper="Em fiscalização, é a diferença entre alegação e prova."
      />
      {!readOnly && (
        <Button size="sm" className="c3 posology__search" onClick={onFindSource}>
          Buscar na literatura
        </Button>
      )}
      {/* Any text may have been stored here, also one that runs as a script when it is clicked. */}
      {isWebAddress(posology.sourceUrl) && (
        <a className="c12" href={posology.sourceUrl} target="_blank" rel="noreferrer noopener">
          {posology.sourceUrl}
        </a>
      )}
      <TextField {...text('notes')} className="c12" label="Observações" rows={2} />
    </NumberedFields>
  );
}

interface DoseFieldProps {
  label: string;
  placeholder: string;
  /**
   * Null stands for no dose, which is not the same as a dose of 0.
   */
  dose: number | null;
  readOnly: boolean;
  onChange: (dose: number | null) => void;
}

/** Shows what is being typed as it was typed: "1," on its way to "1,1". */
function DoseField({ dose, onChange, ...field }: DoseFieldProps) {
  // The last text typed here, shown just as long as it still means the current dose. With "1,"
  // typed and a dose of 1 the text stays, so "1" can follow; showing the formatted number would
  // swallow the comma. If the dose is changed elsewhere, the two no longer agree and the formatted
  // dose takes over. `Object.is` also counts NaN as equal to itself, which === does not.
  const [typed, setTyped] = useState('');
  return (
    <TextField
      {...field}
      className="c2"
      inputMode="decimal"
      value={Object.is(parseDoseInput(typed), dose) ? typed : formatDoseInput(dose)}
      onChange={(text) => {
        // Text and dose are set in the same event, so the next render compares the text with the
        // number read from it.
        setTyped(text);
        onChange(parseDoseInput(text));
      }}
    />
  );
}
