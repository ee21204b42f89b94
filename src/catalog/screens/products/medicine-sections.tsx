/*
 * Two sections of the product form: the pharmaceutical facts, and the fiscal, registration and
 * storage ones. Neither keeps state: `field(name)` from the form hook supplies value, lock and
 * change handler, which are spread into the input. Two fields need more than that. The
 * administration routes are stored as one text but shown as checkboxes, and the prescription flag
 * is a boolean for a card that wants `checked` instead of `value`.
 */
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { ADMINISTRATION_ROUTE_LABELS } from '@/catalog/model/posology.ts';
import { PHARMACEUTICAL_FORM_LABELS, TARJA_LABELS } from '@/catalog/model/product-vocabulary.ts';
import { CheckboxCard, FormSection } from '@/ui/index.ts';
import type { ProductFormState } from './use-product-form.ts';

/**
 * The empty code stands for a form not given. It comes last in the literal, so this label wins
 * even if the shared table has an entry for it.
 */
const FORM_LABELS = { ...PHARMACEUTICAL_FORM_LABELS, '': 'Não informada' };

/**
 * The spread comes first in each field, so the props written after it win over any of the same
 * name that `field` returns.
 */
export function PharmaceuticalSection({ product: { field } }: { product: ProductFormState }) {
  return (
    <FormSection title="Dados farmacêuticos">
      <p className="erp-desc c12">
        O <strong>princípio ativo</strong> é o que liga o produto à posologia e à literatura. Marcas
        diferentes do mesmo fármaco (Banamine, Flumax, Flunixina) compartilham a mesma dose — mas cada uma tem
        a sua concentração, e é ela que define o volume a administrar.
      </p>
      <TextField
        {...field('principioAtivo')}
        className="c5"
        label="Princípio ativo"
        placeholder="Flunixin Meglumine"
        helper="De preferência o nome canônico (em inglês), que é como a literatura indexa."
      />
      <TextField
        {...field('concentracao')}
        className="c3"
        label="Concentração"
        placeholder="50 mg/mL"
        helper="Entra no cálculo do volume da receita."
      />
      <CodeSelect
        {...field('formaFarmaceutica')}
        className="c4"
        label="Forma farmacêutica"
        labels={FORM_LABELS}
      />
      <AdministrationRoutes {...field('viaAdministracao')} />
      <CodeSelect
        {...field('tarja')}
        className="c4"
        label="Tarja"
        labels={TARJA_LABELS}
        helper="Tarja preta exige Notificação de Receita — o receituário avisa a partir daqui."
      />
      <TextField {...field('especie')} className="c3" label="Espécie alvo" placeholder="Equino" />
      <TextField
        {...field('classeTerapeutica')}
        className="c5"
        label="Classe terapêutica"
        placeholder="Anti-inflamatório não esteroidal"
      />
    </FormSection>
  );
}

interface AdministrationRoutesProps {
  /** "Via oral, Via intravenosa" */
  value: string;
  /**
   * Takes the place of the `disabled` that the checkbox cards expect.
   */
  readOnly: boolean;
  onChange: (routes: string) => void;
}

/**
 * Translates between the stored text and the checkboxes. It holds no copy of the choice: each
 * toggle sends a whole new text up, and the next render reads it back.
 */
function AdministrationRoutes({ value, readOnly, onChange }: AdministrationRoutesProps) {
  // "Via oral, Via intravenosa" becomes a set of two labels. An empty text gives a set with one
  // empty string, which ticks nothing as long as no label is empty. Since labels and not codes are
  // stored, rewording a label would leave the routes already stored under the old words unticked.
  const chosen = new Set(value.split(',').map((route) => route.trim()));
  const toggle = (route: string, isChosen: boolean) => {
    // The toggled route follows its new state, and the others keep the one they had.
    const isWanted = (each: string) => (each === route ? isChosen : chosen.has(each));
    // Built from the label table rather than from the set, so the text has the table's order
    // however the boxes were ticked. Ticking a route that stands earlier in the table puts it
    // first. Parts of the old text that are not labels of the table do not carry over.
    onChange(Object.values(ADMINISTRATION_ROUTE_LABELS).filter(isWanted).join(', '));
  };
  return (
    <fieldset className="c12 product-routes">
      <legend className="erp-field__label">Vias de administração</legend>
      <p className="erp-field__helper">
        Pode marcar mais de uma — o Banamine, por exemplo, é intravenoso e intramuscular.
      </p>
      {Object.values(ADMINISTRATION_ROUTE_LABELS).map((route) => (
        <CheckboxCard
          key={route}
          checked={chosen.has(route)}
          disabled={readOnly}
          onChange={(isChosen) => toggle(route, isChosen)}
        >
          {route}
        </CheckboxCard>
      ))}
    </fieldset>
  );
}

export function FiscalSection({ product: { field } }: { product: ProductFormState }) {
  // Read once and passed on piece by piece, because the card takes `checked` and `disabled` where
  // the text fields take `value` and `readOnly`.
  const prescription = field('requiresPrescription');
  return (
    <FormSection title="Fiscal, registro e conservação">
      <TextField
        {...field('ncm')}
        className="c3"
        label="NCM"
        placeholder="3004.90.99"
        helper="Sai na nota fiscal."
      />
      <TextField {...field('cest')} className="c3" label="CEST" placeholder="13.001.00" />
      <TextField {...field('cfop')} className="c2" label="CFOP padrão" placeholder="5102" />
      <TextField
        {...field('anvisa')}
        className="c4"
        label="Registro ANVISA / MAPA"
        placeholder="Nº do registro do produto"
        helper="Identifica o produto perante o órgão que o registrou."
      />
      <CheckboxCard
        className="c4"
        checked={prescription.value}
        disabled={prescription.readOnly}
        onChange={prescription.onChange}
      >
        Venda sob prescrição
      </CheckboxCard>
      <TextField
        {...field('validityMonths')}
        className="c2"
        label="Validade (meses)"
        inputMode="numeric"
        isNumber
        placeholder="24"
        helper="0 = não informado."
      />
      <TextField
        {...field('storageConditions')}
        className="c6"
        label="Condições de conservação"
        rows={2}
        placeholder="Conservar entre 15 °C e 30 °C, ao abrigo da luz."
        helper="A receita imprime isto como instrução de armazenamento."
      />
    </FormSection>
  );
}
