/*
 * Judges a prescription and returns findings instead of throwing, so the caller decides what a
 * finding of each severity stops. validatePrescription runs a table of rules on the whole
 * document, then looks for blank fields in each medicine. The limit for controlled drugs and the
 * dose range are separate checks that it does not call, and both yield nothing stronger than
 * "aviso". They lean on the number parsers, which give undefined for text they cannot read, and
 * such text brings no finding.
 */
import { getDoseUnit } from '@/catalog/model/posology.ts';
import {
  isBlankText,
  type Prescription,
  type PrescriptionItem,
} from '@/encounters/domain/model/prescription.ts';
import { parseCrmv } from '@/identity/model/user.ts';
import { formatDecimalComma, parseDoseValue, parseDurationDays } from './prescription-numbers.ts';

/**
 * Inclusive, and compared with converted days: "1 mês" counts as 30 and passes, "5 semanas" as 35
 * and does not.
 */
const MAX_CONTROLLED_DAYS = 30;

export interface PrescriptionFinding {
  /** A field of the prescription, or "items[0].dose". */
  field: string;
  message: string;
  /** "impeditivo" refuses the prescription, "aviso" is only shown. */
  severity: 'impeditivo' | 'aviso';
}

/** What every medicine must say, with the words that the messages use for it. */
export const PRESCRIPTION_REQUIRED_ITEM_FIELDS = [
  { field: 'drugName', name: 'fármaco ou nome comercial' },
  { field: 'concentration', name: 'concentração' },
  { field: 'pharmaceuticalForm', name: 'forma farmacêutica' },
  { field: 'totalQuantity', name: 'quantidade total do tratamento' },
  { field: 'dose', name: 'dose' },
  { field: 'amountPerAdministration', name: 'quantidade a administrar por vez (ex.: 10 mL)' },
  { field: 'frequency', name: 'frequência de administração' },
  { field: 'duration', name: 'duração do tratamento' },
] as const satisfies readonly { field: keyof PrescriptionItem; name: string }[];

interface PrescriptionRule extends PrescriptionFinding {
  /**
   * Narrower than in a finding, so a misspelt field doesn't compile; paths such as "items[0].dose"
   * arise only in findMissingFields.
   */
  field: keyof Prescription;
  /**
   * True when the rule is violated, not when it holds.
   */
  breaks: (prescription: Prescription) => boolean;
}

/** In the order in which the user sees them. */
const PRESCRIPTION_RULES: readonly PrescriptionRule[] = [
  required('veterinarianName', 'A receita precisa do nome do médico-veterinário.'),
  required('veterinarianCrmv', 'A receita precisa do CRMV do prescritor.'),
  {
    field: 'veterinarianCrmv',
    severity: 'aviso',
    message: 'O CRMV do prescritor precisa da UF e do número: complete-o em Usuários.',
    breaks: ({ veterinarianCrmv }) => {
      const { crmv, crmvUf, crmvNumber } = parseCrmv(veterinarianCrmv);
      // An empty CRMV passes here because the required rule above already refuses it; "1234" alone
      // is flagged.
      return crmv !== '' && !(crmvUf && crmvNumber);
    },
  },
  required('animalName', 'Informe o nome ou número de identificação do animal.'),
  required('animalSpecies', 'A espécie do animal é obrigatória na receita.'),
  required('animalBreed', 'A raça do animal é obrigatória na receita.'),
  required('animalCoat', 'A pelagem do animal é obrigatória na receita.'),
  {
    field: 'animalWeightKg',
    severity: 'impeditivo',
    message: 'O peso do animal é obrigatório — é o que sustenta a dose.',
    // Asking for "greater than zero" and negating it catches undefined, 0, negatives and NaN
    // alike; a plain "<= 0" would let NaN through.
    breaks: ({ animalWeightKg }) => !(animalWeightKg !== undefined && animalWeightKg > 0),
  },
  required('clientName', 'Informe o nome do responsável pelo animal.'),
  required('clientAddress', 'O endereço do responsável é obrigatório na receita.'),
  {
    field: 'clientDocument',
    severity: 'aviso',
    message:
      'Medicamento controlado exige CPF do proprietário ou CNPJ da propriedade — complete o cadastro antes de entregar a receita.',
    breaks: ({ kind, clientDocument }) => kind === 'controlado' && isBlankText(clientDocument),
  },
  {
    field: 'animalAge',
    severity: 'aviso',
    message:
      'Receita de antimicrobiano exige a idade do animal (RDC Anvisa 471/2021) — informe a data de nascimento no cadastro.',
    breaks: ({ kind, animalAge }) => kind === 'antimicrobiano' && isBlankText(animalAge),
  },
  {
    field: 'items',
    severity: 'impeditivo',
    message: 'A receita precisa de pelo menos um medicamento.',
    // Needed because the check of each medicine finds nothing to report in an empty list.
    breaks: ({ items }) => items.length === 0,
  },
];

/**
 * Has to stay a hoisted function declaration: the table above calls it while the module loads,
 * when a const would not be initialized yet.
 */
function required(field: keyof Prescription, message: string): PrescriptionRule {
  return {
    field,
    message,
    severity: 'impeditivo',
    breaks: (prescription) => isBlankText(prescription[field]),
  };
}

/** Every finding at once, so that the veterinarian mends them in one go. */
export function validatePrescription(prescription: Prescription): PrescriptionFinding[] {
  // Filtering keeps the order of the table, and the mapping drops the function, so findings are
  // plain data.
  const findings: PrescriptionFinding[] = PRESCRIPTION_RULES.filter((rule) => rule.breaks(prescription)).map(
    ({ field, message, severity }) => ({ field, message, severity }),
  );
  return findings.concat(prescription.items.flatMap(findMissingFields));
}

/**
 * The path counts from zero and the message from one: a second medicine without dose gives
 * "items[1].dose" and "Medicamento 2".
 */
function findMissingFields(item: PrescriptionItem, index: number): PrescriptionFinding[] {
  return PRESCRIPTION_REQUIRED_ITEM_FIELDS.filter(({ field }) => isBlankText(item[field])).map(
    ({ field, name }) => ({
      field: `items[${index}].${field}`,
      message: `Medicamento ${index + 1}: informe ${name}.`,
      severity: 'impeditivo',
    }),
  );
}

export function checkControlledDuration(prescription: Prescription): PrescriptionFinding[] {
  if (prescription.kind !== 'controlado') return [];
  return prescription.items.flatMap((item, index) => {
    const days = parseDurationDays(item.duration);
    // A text without a length, such as "uso contínuo", is let through, not treated as too long.
    if (days === undefined || days <= MAX_CONTROLLED_DAYS) return [];
    return {
      field: `items[${index}].duration`,
      message: `Medicamento ${index + 1}: controlado permite no máximo ${MAX_CONTROLLED_DAYS} dias de tratamento por receita (informado: ${days} dias).`,
      severity: 'aviso',
    };
  });
}

/** Compares only doses written in the unit of the range: nothing is converted. */
export function checkDoseAgainstRange(
  dose: string,
  min: number | null | undefined,
  max: number | null | undefined,
  doseUnit = '',
): PrescriptionFinding | undefined {
  const unit = getDoseUnit({ doseUnit });
  const value = parseDoseValue(dose, unit);
  // "2500 mcg/kg" against a range in mg/kg ends here, so 2500 is never compared with 2.
  if (value === undefined) return undefined;
  // A missing bound is dropped from the text, so a range with only a minimum of 1 reads "(1
  // mg/kg)".
  const bounds = [min, max].filter((bound) => typeof bound === 'number').map(formatDecimalComma);
  const range = `(${bounds.join(' a ')} ${unit})`;
  const given = `você informou ${formatDecimalComma(value)} ${unit}.`;
  // Both bounds belong to the range: with 1 to 2, a dose of 2 passes and 2,5 is too high. The type
  // check matters, as a null maximum would compare as 0 and flag every dose.
  if (typeof max === 'number' && value > max) {
    return doseWarning(`Dose ACIMA da faixa cadastrada ${range}: ${given} Confira a vírgula.`);
  }
  if (typeof min === 'number' && value < min) {
    return doseWarning(`Dose abaixo da faixa cadastrada ${range}: ${given}`);
  }
  return undefined;
}

/**
 * The field is a bare "dose", since the check sees one dose and not its place in the list.
 */
function doseWarning(message: string): PrescriptionFinding {
  return { field: 'dose', message, severity: 'aviso' };
}
