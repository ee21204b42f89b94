/*
 * Shows the covers, ultrasound exams and hormonal protocols of a season as three tables. Each
 * section hands its columns and a summarize function to the shared EntriesSection, which draws the
 * table, the short summary and the buttons. A click goes back to the screen state through
 * openEntry, with the entry to correct or without one to start a new one. The small describing
 * functions at the end serve columns and summaries alike, so both word a value the same way.
 */
import type { ReproductionFicha } from '@/clinical/model/reproduction.ts';
import {
  REPRODUCTION_COVER_TYPE_LABELS,
  type ReproductionCover,
  type ReproductionExam,
  type ReproductionHormonalProtocol,
  reproductionExamTypeLabel,
} from '@/clinical/model/reproduction-entries.ts';
import { formatDateBR, joinPresent, MISSING_VALUE } from '@/lib/formats.ts';
import { formatNumberInput } from '@/lib/money-input.ts';
import { isKeyOf } from '@/lib/stored-values.ts';
import { Button, type Column, DataTable, InlineEmptyState, Section, StatusMark } from '@/ui/index.ts';
import type { EntryKind, ReproductionState } from './use-reproduction-state.ts';

interface SeasonProps {
  screen: ReproductionState;
  ficha: ReproductionFicha;
}

/**
 * A column carries a missing mark where its text can come out empty, such as a cover without a
 * stallion or without notes.
 */
const COVER_COLUMNS: readonly Column<ReproductionCover>[] = [
  {
    id: 'date',
    title: 'Data',
    kind: 'date',
    width: 7,
    cell: ({ dataCobertura }) => formatDateBR(dataCobertura),
  },
  { id: 'type', title: 'Tipo', cell: ({ tipoCobertura }) => coverTypeLabel(tipoCobertura) },
  { id: 'stallion', title: 'Garanhão', cell: describeStallion, missing: MISSING_VALUE },
  {
    id: 'ovulation',
    title: 'Ovulação',
    kind: 'status',
    cell: ({ ovulacaoConfirmada }) =>
      ovulacaoConfirmada ? (
        <StatusMark tone="success">Confirmada</StatusMark>
      ) : (
        <StatusMark tone="neutral">Pendente</StatusMark>
      ),
  },
  { id: 'notes', title: 'Obs', cell: describeCover, missing: MISSING_VALUE },
];

/**
 * In the summary an unconfirmed ovulation yields false instead of a text, so the "Pendente" of the
 * table has no counterpart there.
 */
export function CoversSection({ screen, ficha }: SeasonProps) {
  return (
    <EntriesSection
      screen={screen}
      kind="cover"
      title="Coberturas / Inseminações"
      action="Registrar cobertura"
      empty="Nenhuma cobertura registrada."
      entries={ficha.coberturas}
      columns={COVER_COLUMNS}
      summarize={(cover) => [
        formatDateBR(cover.dataCobertura),
        coverTypeLabel(cover.tipoCobertura),
        describeStallion(cover),
        cover.ovulacaoConfirmada && 'Ovulação confirmada',
        describeCover(cover),
      ]}
    />
  );
}

const EXAM_COLUMNS: readonly Column<ReproductionExam>[] = [
  { id: 'date', title: 'Data', kind: 'date', width: 7, cell: ({ dataExame }) => formatDateBR(dataExame) },
  { id: 'type', title: 'Tipo', cell: ({ tipoExame }) => reproductionExamTypeLabel(tipoExame) },
  {
    id: 'follicle',
    title: 'Folículo (mm)',
    width: 7,
    // Only null counts as not measured; a length of 0 is still formatted.
    cell: ({ foliculoDominante }) => formatMillimetres(foliculoDominante),
    missing: MISSING_VALUE,
  },
  { id: 'embryo', title: 'Embrião', width: 6, cell: describeEmbryo, missing: MISSING_VALUE },
  {
    id: 'twins',
    title: 'Gemelar',
    width: 6,
    // Without twins the cell is false rather than an empty mark, which leaves the place to the
    // missing value.
    cell: ({ gemelar }) => gemelar && <StatusMark tone="danger">Gemelar</StatusMark>,
    missing: MISSING_VALUE,
  },
  {
    id: 'result',
    title: 'Resultado',
    kind: 'status',
    cell: ({ resultado }) => <StatusMark tone={resultTone(resultado)}>{resultado}</StatusMark>,
  },
  { id: 'notes', title: 'Obs', cell: describeFindings, missing: MISSING_VALUE },
];

/**
 * In the summary describeEmbryo runs twice: first to see whether there is anything to say, then
 * for the text. An embryo seen but not measured reads "embrião ? mm"; with neither a size nor a
 * sighting the part is dropped.
 */
export function ExamsSection({ screen, ficha }: SeasonProps) {
  return (
    <EntriesSection
      screen={screen}
      kind="exam"
      title="Exames Ultrassonográficos"
      action="Registrar USG"
      empty="Nenhum exame registrado."
      entries={ficha.exames}
      columns={EXAM_COLUMNS}
      summarize={(exam) => [
        formatDateBR(exam.dataExame),
        reproductionExamTypeLabel(exam.tipoExame),
        exam.foliculoDominante !== null && `folículo ${formatMillimetres(exam.foliculoDominante)}`,
        describeEmbryo(exam) && `embrião ${describeEmbryo(exam)}`,
        exam.gemelar && 'gemelar',
        exam.resultado,
        describeFindings(exam),
      ]}
    />
  );
}

const PROTOCOL_COLUMNS: readonly Column<ReproductionHormonalProtocol>[] = [
  {
    id: 'date',
    title: 'Data',
    kind: 'date',
    width: 7,
    cell: ({ dataAplicacao }) => formatDateBR(dataAplicacao),
  },
  { id: 'type', title: 'Tipo', cell: ({ tipo }) => tipo.replaceAll('_', ' ') },
  { id: 'hormone', title: 'Hormônio', cell: ({ hormonio }) => <b>{hormonio}</b> },
  { id: 'dose', title: 'Dose', width: 7, cell: ({ dose }) => dose },
  { id: 'route', title: 'Via', width: 5, cell: ({ via }) => via },
  { id: 'return', title: 'Retorno', kind: 'date', cell: ({ dataRetorno }) => formatDateBR(dataRetorno) },
  { id: 'notes', title: 'Obs', cell: ({ resultado }) => resultado, missing: MISSING_VALUE },
];

/**
 * The summary names the hormone and falls back to the type only when the hormone is empty. The
 * underscores of a stored type become spaces, so "a_b" reads "a b", as in the table.
 */
export function ProtocolsSection({ screen, ficha }: SeasonProps) {
  return (
    <EntriesSection
      screen={screen}
      kind="protocol"
      title="Protocolos Hormonais"
      action="Protocolo hormonal"
      empty="Nenhum protocolo registrado."
      entries={ficha.protocolosHormonais}
      columns={PROTOCOL_COLUMNS}
      summarize={(protocol) => [
        formatDateBR(protocol.dataAplicacao),
        protocol.hormonio || protocol.tipo.replaceAll('_', ' '),
        protocol.dose,
        protocol.via,
        protocol.dataRetorno && `retorno ${formatDateBR(protocol.dataRetorno)}`,
        protocol.resultado,
      ]}
    />
  );
}

/**
 * Entry ties rows, columns and summarize to one type, so a section cannot pair exams with the
 * columns of covers.
 */
interface EntriesSectionProps<Entry> {
  screen: ReproductionState;
  kind: EntryKind;
  title: string;
  action: string;
  empty: string;
  entries: readonly Entry[];
  columns: readonly Column<Entry>[];
  /** Date first, then what a phone shows in one line. */
  summarize: (entry: Entry) => readonly (string | false)[];
}

/**
 * The id is required of each entry because it keys the rows and because openEntry takes the
 * corrected entry by its id.
 */
function EntriesSection<Entry extends { id: string }>(props: EntriesSectionProps<Entry>) {
  const { screen, kind, title, action, empty, entries, columns, summarize } = props;
  // Opening a row and pressing "Corrigir" both end here. The button in the section's header calls
  // openEntry without an entry, which stands for a new one.
  const correct = (entry: Entry) => screen.openEntry(kind, entry);
  return (
    <Section
      title={title}
      actions={
        <Button size="sm" onClick={() => screen.openEntry(kind)}>
          {action}
        </Button>
      }
    >
      <DataTable
        label={title}
        rows={entries}
        rowKey={({ id }) => id}
        columns={columns}
        onOpen={correct}
        actionsWidth={6}
        actions={(entry) => (
          <Button
            size="sm"
            aria-label={`Corrigir ${summarize(entry).slice(0, 2).join(' · ')}`}
            onClick={() => correct(entry)}
          >
            Corrigir
          </Button>
        )}
        summary={(entry) => {
          // The order counts: the first two parts form the title and the button's label, the rest
          // the detail. A false in the first two places would be printed as the word "false", so
          // only later parts may be conditional.
          const [date, name, ...details] = summarize(entry);
          return { title: `${date} · ${name}`, detail: joinPresent(details) };
        }}
        empty={<InlineEmptyState>{empty}</InlineEmptyState>}
      />
    </Section>
  );
}

/**
 * A stored type that has no label is shown as it was stored, rather than as a blank.
 */
function coverTypeLabel(type: string): string {
  return isKeyOf(REPRODUCTION_COVER_TYPE_LABELS, type) ? REPRODUCTION_COVER_TYPE_LABELS[type] : type;
}

/**
 * With name and registration it gives "name (registration)". With the registration alone, the
 * missing mark takes the place of the name; with the name alone, just the name. With neither it is
 * empty, which lets the column show its own missing mark.
 */
export function describeStallion({
  garanhaoNome,
  garanhaoRegistro,
}: Pick<ReproductionCover, 'garanhaoNome' | 'garanhaoRegistro'>): string {
  return garanhaoRegistro ? `${garanhaoNome || MISSING_VALUE} (${garanhaoRegistro})` : garanhaoNome;
}

/** All that was typed and has no column of its own. */
function describeCover(cover: ReproductionCover): string {
  // Motility is compared with null and not tested for truth, so a measured 0 is still shown.
  return joinPresent([
    cover.dataOvulacaoConfirmada && `ovulação em ${formatDateBR(cover.dataOvulacaoConfirmada)}`,
    cover.centroCentral && `central ${cover.centroCentral}`,
    cover.motilidade !== null && `motilidade ${formatNumberInput(cover.motilidade)}%`,
    cover.observacoes,
  ]);
}

/**
 * Only positive findings are named: a false flag adds nothing to the line. The oedema is a number,
 * so it is compared with null to keep a 0.
 */
function describeFindings(exam: ReproductionExam): string {
  return joinPresent([
    exam.ovulacao && 'ovulação detectada',
    exam.corpoLuteo && 'corpo lúteo',
    exam.edemaUterino !== null && `edema uterino ${formatNumberInput(exam.edemaUterino)}`,
    exam.batimentoCardiaco && 'BCF positivo',
    exam.observacoes,
  ]);
}

/**
 * A measured size wins, whatever the presence flag says: 12 gives "12 mm". Without a size, a seen
 * embryo gives "? mm" and an unseen one an empty text.
 */
function describeEmbryo({ presencaEmbriao, tamanhoEmbriao }: ReproductionExam): string {
  return formatMillimetres(tamanhoEmbriao) || (presencaEmbriao ? '? mm' : '');
}

/**
 * Null becomes an empty text, on which the "||" in describeEmbryo and the missing mark of the
 * follicle column rely.
 */
function formatMillimetres(length: number | null): string {
  return length === null ? '' : `${formatNumberInput(length)} mm`;
}

/**
 * The match is exact. Any other result than these two words, an empty one included, gets the
 * warning tone.
 */
function resultTone(result: string) {
  if (result === 'positivo') return 'success';
  return result === 'negativo' ? 'neutral' : 'warning';
}
