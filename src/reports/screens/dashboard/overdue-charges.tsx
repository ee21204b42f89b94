/*
 * Lists overdue charges and leads from each to its detail in the finance module or to a WhatsApp
 * reminder. `charges` may be only a part of the `count` that are overdue, and the totals of the
 * columns depend on that comparison. Delay and ChargeReminder are shared between the table cells
 * and the row summary, so a charge reads alike in both.
 */
import { CircleCheck } from 'lucide-react';
import { useModuleNavigation } from '@/app/navigation.ts';
import { WhatsAppButton } from '@/app/whatsapp-button.tsx';
import { buildChargeLink } from '@/finance/widgets/charge-link.ts';
import { formatCurrencyBRL, formatDateBR, pluralize } from '@/lib/formats.ts';
import { sumMoney } from '@/lib/money.ts';
import { buildWhatsAppLink } from '@/lib/whatsapp.ts';
import type { OverdueChargeRow } from '@/reports/model/dashboard-snapshot.ts';
import { buildChargeReminderMessage } from '@/reports/model/reminders.ts';
import { Badge, Button, type Column, DataTable, EmptyState, Section, StatusMark } from '@/ui/index.ts';

/**
 * Delays fall into three ranges: up to 29 days they are plain text, from 30 to 59 a warning, and
 * from 60 on a danger.
 */
const CRITICAL_DAYS = 60;
const WARNING_DAYS = 30;

interface OverdueChargesProps {
  /**
   * Undefined means not read yet: the table shows its loading texts and the header has no badge.
   * An empty list is an answer, with a badge in the success tone.
   */
  charges: readonly OverdueChargeRow[] | undefined;
  /** Of all that are overdue: only the oldest are listed. */
  count: number;
}

export function OverdueCharges({ charges, count }: OverdueChargesProps) {
  const navigate = useModuleNavigation();
  // The charge id and the intent travel in a link built on the current location, while `navigate`
  // names the module to show.
  const open = ({ id }: OverdueChargeRow) =>
    navigate('financeiro', {
      href: buildChargeLink({ chargeId: id, intent: 'detail' }, window.location),
    });
  const rows = charges ?? [];
  // Decides what the totals may claim. With 10 rows out of 25, the first column says that these
  // are the 10 oldest, and the sum of money is left out, since it would pass for the whole overdue
  // value.
  const isWhole = rows.length === count;
  const columns: readonly Column<OverdueChargeRow>[] = [
    {
      id: 'client',
      title: 'Cliente',
      width: 15,
      // The visible text is the document label; the aria-label replaces it for screen readers,
      // which announce the client instead.
      cell: (charge) => (
        <button
          type="button"
          className="link"
          aria-label={`Abrir cobrança de ${charge.clientName}`}
          onClick={() => open(charge)}
        >
          {charge.documentLabel}
        </button>
      ),
      detail: ({ clientName }) => clientName,
      total: isWhole
        ? pluralize(count, 'registro vencido', 'registros vencidos')
        : `Os ${rows.length} mais antigos`,
    },
    {
      id: 'due',
      title: 'Vencimento',
      width: 16,
      cell: ({ dueDay }) => formatDateBR(dueDay),
      detail: (charge) => <Delay charge={charge} />,
    },
    {
      id: 'amount',
      title: 'Valor',
      kind: 'money',
      cell: ({ remaining }) => formatCurrencyBRL(remaining),
      total: isWhole && formatCurrencyBRL(sumMoney(rows.map(({ remaining }) => remaining))),
    },
  ];
  return (
    <Section
      title="Cobranças vencidas"
      actions={
        charges && (
          <Badge tone={rows.length > 0 ? 'danger' : 'success'}>
            {pluralize(count, 'registro', 'registros')}
          </Badge>
        )
      }
    >
      <DataTable
        label="Cobranças vencidas"
        rows={rows}
        rowKey={({ id }) => id}
        columns={columns}
        summary={(charge) => ({
          title: charge.clientName,
          detail: <Delay charge={charge} />,
          status: <span className="money">{formatCurrencyBRL(charge.remaining)}</span>,
          action: <ChargeReminder charge={charge} isIcon />,
        })}
        onOpen={open}
        actions={(charge) => (
          <>
            <ChargeReminder charge={charge} />
            <Button size="sm" onClick={() => open(charge)}>
              Abrir
            </Button>
          </>
        )}
        actionsTitle="Ação"
        loading={
          !charges && {
            title: 'Carregando dashboard',
            description: 'Reunindo indicadores e filas operacionais.',
          }
        }
        empty={
          <EmptyState
            icon={<CircleCheck className="icon" />}
            title="Sem cobranças vencidas"
            description="Nenhuma cobrança vencida no momento."
          />
        }
      />
    </Section>
  );
}

/**
 * The installment label is joined on only where there is one. Once marked, the text is repeated as
 * a title, so it can still be read in full where the layout cuts it short.
 */
function Delay({ charge: { daysOverdue, installmentLabel } }: { charge: OverdueChargeRow }) {
  const late = `${pluralize(daysOverdue, 'dia', 'dias')} em atraso`;
  const text = installmentLabel ? `${late} · ${installmentLabel}` : late;
  if (daysOverdue < WARNING_DAYS) return text;
  return (
    <StatusMark tone={daysOverdue < CRITICAL_DAYS ? 'warning' : 'danger'} className="dashboard__delay">
      <span title={text}>{text}</span>
    </StatusMark>
  );
}

/**
 * Phone and message come from the same row. Only the row summary asks for the icon form; the row
 * actions leave `isIcon` undefined.
 */
function ChargeReminder({ charge, isIcon }: { charge: OverdueChargeRow; isIcon?: boolean }) {
  return (
    <WhatsAppButton
      link={buildWhatsAppLink(charge.clientPhone, buildChargeReminderMessage(charge))}
      label={`Enviar lembrete de cobrança para ${charge.clientName} pelo WhatsApp`}
      isIcon={isIcon}
    />
  );
}
