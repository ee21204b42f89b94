/*
 * Shows the bill of the visit from the totals handed in, and lets the discount and the kilometres
 * be typed into the shared form. No total is worked out here: the fields change the form, and the
 * amounts come back through `open.totals`. Below the figures it warns of a missing rate per
 * kilometre, of a billed amount that no longer fits the items, and of a charge that went to the
 * wrong client.
 */
import { useCallback } from 'react';
import { resolveCompanyKmRate } from '@/admin/model/company-profile.ts';
import { useAppField, useCurrentUser } from '@/app/app-state.tsx';
import { CodeSelect } from '@/app/fields/code-select.tsx';
import { TextField } from '@/app/fields/text-field.tsx';
import { useLiveQuery } from '@/app/live-query.ts';
import { encountersUseCases } from '@/container/encounters.ts';
import { findUnbilledAmount } from '@/encounters/domain/model/batch-amounts.ts';
import type { EncounterForm } from '@/encounters/workspace/model/encounter-form.ts';
import { can } from '@/identity/model/permission-checks.ts';
import { formatCurrencyBRL } from '@/lib/formats.ts';
import { parseMoneyInput } from '@/lib/money-input.ts';
import { Badge, Fact, Facts, InlineEmptyState, Section } from '@/ui/index.ts';
import type { OpenEncounter } from './open-encounter.ts';
import './financial-summary.css';

/**
 * The keys are the values kept in `discountType`. The handler of the amount field writes both of
 * them and describeDiscount tests for `percent`, so they have to change together.
 */
const DISCOUNT_TYPES = { value: 'R$', percent: '%' };

/** What the visit comes to while it is written. */
export function FinancialSummary({ open }: { open: OpenEncounter }) {
  const { form, totals, isClosed } = open;
  const { user } = useCurrentUser();
  // The rate as it is configured now, used for its own row and for the warning. The row with the
  // travel charge shows `effectiveKmRate` from the totals instead, the rate that goes with that
  // charge.
  const companyRate = resolveCompanyKmRate(useAppField('companyProfile'));
  const { itemsSubtotal, discountApplied, effectiveKmRate, kmCharge, total } = totals;
  // Either reason is enough to show the discount as plain text: the visit is closed, or the user
  // may not grant one.
  const isDiscountFixed = isClosed || !can(user, 'atendimentos.discount.grant');
  const discount = form.field('discountAmount');
  // Read from the typed text, so the travel row appears even when the charge is 0. With 12 typed
  // and no rate configured, the row and the warning about the rate both show.
  const hasKm = parseMoneyInput(form.form.kmRidden) > 0;
  // The sign tells the two warnings apart: 30 means that R$ 30 were never charged, -30 that R$ 30
  // too much were, shown without the minus. At 0 neither appears.
  const unbilled = findUnbilledAmount(open.encounter, open.items);
  const { id } = open.encounter;
  // Stays without a result until the query has answered, so the warning can come a moment after
  // the rest of the bill.
  const wrongPayer = useLiveQuery(
    useCallback(() => encountersUseCases.loadAlreadyPaid.findWrongPayer(id), [id]),
  ).result;
  return (
    <Section
      title="Resumo Financeiro"
      description="Prévia auditável do subtotal, desconto, deslocamento e total do atendimento."
      actions={<Badge>{isClosed ? 'Snapshot protegido' : 'Prévia local'}</Badge>}
    >
      <div className="encounter-bill">
        <Facts inRows>
          <Fact label="Subtotal">{formatCurrencyBRL(itemsSubtotal)}</Fact>
          <Fact label="Desconto global">
            {isDiscountFixed ? (
              describeDiscount(form.form)
            ) : (
              <>
                <TextField
                  {...discount}
                  onChange={(typed, unreadable) => {
                    // The amount goes through the field's own handler first, and the type follows
                    // only if a sign was typed. A plain "50" leaves the chosen type alone, and
                    // with both signs in the text the percentage wins.
                    discount.onChange(typed, unreadable);
                    // Left as it stood, "10%" would take off R$ 10, and "R$ 50" half of the bill.
                    if (/[%$]/.test(typed))
                      form.update({ discountType: typed.includes('%') ? 'percent' : 'value' });
                  }}
                  aria-label="Valor do desconto global"
                  placeholder="0"
                  inputMode="decimal"
                />
                <CodeSelect
                  {...form.field('discountType')}
                  aria-label="Tipo do desconto global"
                  labels={DISCOUNT_TYPES}
                />
              </>
            )}
          </Fact>
          <Fact label="Base do desconto">{formatCurrencyBRL(itemsSubtotal)}</Fact>
          {discountApplied > 0 && (
            <Fact label="Desconto aplicado">− {formatCurrencyBRL(discountApplied)}</Fact>
          )}
          <Fact label="Deslocamento (km)">
            <TextField
              {...form.field('kmRidden')}
              aria-label="Quilometragem do deslocamento"
              placeholder="0"
              inputMode="decimal"
            />
          </Fact>
          <Fact label="Valor/km configurado">{formatCurrencyBRL(companyRate)}</Fact>
          {(kmCharge > 0 || hasKm) && (
            <Fact label="Total deslocamento">
              {form.form.kmRidden || '0'} km × {formatCurrencyBRL(effectiveKmRate)} ={' '}
              {formatCurrencyBRL(kmCharge)}
            </Fact>
          )}
        </Facts>
        {companyRate === 0 && hasKm && (
          <InlineEmptyState tone="warning">Atenção: configure o valor/km em Configurações.</InlineEmptyState>
        )}
        {unbilled > 0 && (
          <InlineEmptyState tone="warning">
            Atenção: {formatCurrencyBRL(unbilled)} sem cobrança. Outro aparelho lançou itens enquanto o
            atendimento era fechado; reabra-o para cobrar.
          </InlineEmptyState>
        )}
        {unbilled < 0 && (
          <InlineEmptyState tone="warning">
            Atenção: {formatCurrencyBRL(-unbilled)} cobrados a mais. Outro aparelho mudou o atendimento
            enquanto ele era fechado; reabra-o para corrigir a cobrança.
          </InlineEmptyState>
        )}
        {wrongPayer && (
          <InlineEmptyState tone="warning">
            Atenção: cobrado de {wrongPayer.clientName}. O cliente foi corrigido enquanto o lote era fechado
            em outro aparelho; reabra o atendimento para corrigir a cobrança.
          </InlineEmptyState>
        )}
        <p className="encounter-bill__total" aria-live="polite">
          Total <b>{formatCurrencyBRL(total)}</b>
        </p>
      </div>
    </Section>
  );
}

/**
 * Puts the discount into words where it can't be edited. An amount of 50 reads as 50% when the
 * type is `percent`; otherwise it is parsed as money and formatted in reais.
 */
function describeDiscount({ discountAmount, discountType }: EncounterForm): string {
  return discountType === 'percent'
    ? `${discountAmount}%`
    : formatCurrencyBRL(parseMoneyInput(discountAmount));
}
