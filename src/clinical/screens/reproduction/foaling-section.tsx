/*
 * Shows the foaling of a ficha, or a note that none is recorded yet, with a button into the
 * foaling dialog. The same entry kind serves the first recording and a later correction. Values
 * are turned into display text here, while the days carried come from the shared list model.
 */
import { StaticFields } from '@/app/fields/static-fields.tsx';
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import type { ReproductionFoaling } from '@/clinical/model/reproduction-entries.ts';
import { daysCarried, mayFoal } from '@/clinical/model/reproduction-list.ts';
import { formatDateTimeBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { Button, InlineEmptyState, Section } from '@/ui/index.ts';
import type { ReproductionState } from './use-reproduction-state.ts';

/**
 * A recorded foaling can be corrected whatever mayFoal says by then; that check matters only while
 * there is none. When both fail, no button is drawn.
 */
export function FoalingSection({ screen, ficha }: { screen: ReproductionState; ficha: ReproductionFicha }) {
  return (
    <Section
      title="Parto"
      actions={
        (ficha.parto || mayFoal(ficha)) && (
          <Button size="sm" onClick={() => screen.openEntry('foaling')}>
            {ficha.parto ? 'Corrigir parto' : 'Registrar parto'}
          </Button>
        )
      }
    >
      {ficha.parto ? (
        <Foaling foaling={ficha.parto} days={daysCarried(ficha)} />
      ) : (
        <InlineEmptyState>Parto ainda não registrado.</InlineEmptyState>
      )}
    </Section>
  );
}

/** Counted by the cover as it stands by now, unless that is one for the next foal. */
function Foaling({ foaling, days }: { foaling: ReproductionFoaling; days: number }) {
  // The days passed in win when above zero, otherwise the count stored with the foaling is used:
  // 338 beside a stored 340 shows 338, and 0 shows 340. The weight is compared with null and not
  // tested for truthiness, so a 0 would still print as "0 kg"; 48.5 becomes "48,5 kg".
  const { potroNome, potroSexo, pesoNascimento, intercorrencias } = foaling;
  return (
    <>
      <StaticFields
        missing={MISSING_VALUE}
        fields={[
          ['Data/Hora', formatDateTimeBR(foaling.dataHoraParto)],
          ['Dias Gestação', String(days > 0 ? days : foaling.diasGestacao)],
          ['Tipo', foaling.tipoParto],
          ['Potro', `${potroNome} (${potroSexo})`.trim()],
          ['Peso', pesoNascimento === null ? '' : `${String(pesoNascimento).replace('.', ',')} kg`],
          ['Status potro', foaling.statusPotro],
          ['Cuidados', describeCare(foaling)],
        ]}
      />
      {intercorrencias && (
        <InlineEmptyState tone="warning">Intercorrências: {intercorrencias}</InlineEmptyState>
      )}
    </>
  );
}

/**
 * An unticked box puts false into the list in place of its text, and joinPresent is left to join
 * what is present.
 */
function describeCare(foaling: ReproductionFoaling): string {
  return joinPresent([
    foaling.assistenciaVeterinaria && 'assistência veterinária',
    foaling.placentaExpelida && 'placenta expelida',
    foaling.colostracao && 'colostração realizada',
  ]);
}
