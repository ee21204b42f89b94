/*
 * Shows for checking the animal, owner and veterinarian data that the prescription takes from
 * elsewhere, and marks with a warning badge what is missing. The facts are built as label and
 * value pairs from the prescription's state on each render, so a correction in the register shows
 * as soon as that state has it. Nothing can be typed here: the links lead to the registers
 * instead, for users who may go there.
 */
import { useCurrentUser } from '@/app/app-state.tsx';
import { useModuleNavigation } from '@/app/navigation.ts';
import { formatClientAddressLine } from '@/encounters/workspace/model/prescription-form.ts';
import { canRoute } from '@/identity/model/permission-checks.ts';
import { showCrmv } from '@/identity/model/user.ts';
import { formatDocument } from '@/lib/input-masks.ts';
import { isFiniteNumber } from '@/lib/values.ts';
import { ANIMAL_SEX_LABELS, type Animal } from '@/patients/model/animal.ts';
import { formatWeightKg } from '@/patients/model/animal-texts.ts';
import { Badge, Fact, Facts, PlainButton } from '@/ui/index.ts';
import type { PrescriptionState } from './use-prescription.ts';

/** What the prescription copies from other records, where alone it can be corrected. */
export function PrescribedData({ prescription }: { prescription: PrescriptionState }) {
  return (
    <section className="erp-form-section">
      <h3>Conferência — dados exigidos pela norma</h3>
      <div className="prescribed-data">
        <p className="erp-desc">
          Vêm do cadastro. Se algo estiver faltando, corrija no{' '}
          <RegisterLink to="animais">cadastro do animal</RegisterLink> ou{' '}
          <RegisterLink to="clientes">do proprietário</RegisterLink>: é lá que o dado vale.
        </p>
        <Facts>
          {listFacts(prescription).map(([label, value = '']) => (
            <Fact key={label} label={label}>
              {value.trim() || <Badge tone="warning">Não informado</Badge>}
            </Fact>
          ))}
        </Facts>
      </div>
    </section>
  );
}

/** What is written so far waits until the user is back at the visit. */
function RegisterLink({ to, children }: { to: 'animais' | 'clientes'; children: string }) {
  const navigate = useModuleNavigation();
  const { user } = useCurrentUser();
  // Without the right to open that register the words stay in the sentence as plain text, so the
  // paragraph reads the same for everybody.
  if (!canRoute(user, to)) return children;
  return (
    <PlainButton className="link" onClick={() => navigate(to)}>
      {children}
    </PlainButton>
  );
}

/**
 * A record that isn't there yields undefined instead of dropping its row: the caller turns
 * undefined into an empty text, and that into the warning badge. The labels serve as React keys,
 * so each must stay unique.
 */
function listFacts({ form, animal, client, veterinarian, ...prescription }: PrescriptionState) {
  const facts: [label: string, value: string | undefined][] = [
    ['Animal', animal?.name],
    ['Espécie', animal?.species],
    ['Sexo', animal && ANIMAL_SEX_LABELS[animal.sex]],
    ['Raça', animal?.breed],
    ['Pelagem', animal?.coat],
    ['Peso', animal && describeWeight(animal, prescription)],
    ['Proprietário', client?.name],
    ['Endereço', client && formatClientAddressLine(client)],
  ];
  // Only a controlled prescription lists the owner's document, so switching the kind in the dialog
  // adds or removes this row.
  if (form.form.kind === 'controlado') {
    facts.push(['CPF/CNPJ', client && formatDocument(client.document, client.type)]);
  }
  // Empty parts are dropped before joining, so a veterinarian without a CRMV shows as the name
  // alone, with no dash after it. With neither part the text is empty and the badge appears.
  const names = [veterinarian?.fullName, showCrmv(veterinarian?.crmv)];
  facts.push(['Veterinário', names.filter(Boolean).join(' — ')]);
  return facts;
}

/** Looked up in the register, where it was right, a weight mistyped in a visit went on setting the dose. */
function describeWeight(
  { weightKg }: Animal,
  {
    isWeighedInVisit,
    isWeightOfRegister,
  }: Pick<PrescriptionState, 'isWeighedInVisit' | 'isWeightOfRegister'>,
): string {
  // An empty text makes the badge show. That is also the case while the earlier visits are still
  // being read, when the weight is held at null.
  if (!isFiniteNumber(weightKg)) return '';
  const weight = formatWeightKg(weightKg);
  // This visit's weighing is asked for first, since it may equal the register's weight and should
  // still be named as taken here.
  if (isWeighedInVisit) return `${weight} (sinais vitais deste atendimento)`;
  // With 450 kg in the register and 430 kg from an earlier visit, the weights differ and the text
  // names the earlier visit. If both are 450 kg, it stands without a note.
  return isWeightOfRegister ? weight : `${weight} (sinais vitais de um atendimento anterior)`;
}
