/*
 * Shows the installments of a hand-typed invoice as rows of number, due date and amount. It holds
 * no state: an edit is merged into the row with the same id, and the whole new list goes to the
 * parent, which stores it and also decides what an added row looks like.
 */
import { Plus } from 'lucide-react';
import type { ManualInstallmentInput } from '@/purchasing/model/manual-entry-form.ts';
import { Button, DateField, FormGrid, FormSection, Input, MoneyField } from '@/ui/index.ts';

interface ManualInstallmentsProps {
  installments: readonly ManualInstallmentInput[];
  onChange: (installments: readonly ManualInstallmentInput[]) => void;
  onAdd: () => void;
}

export function ManualInstallments({ installments, onChange, onAdd }: ManualInstallmentsProps) {
  const change = (id: string, edit: Partial<ManualInstallmentInput>) =>
    onChange(installments.map((each) => (each.id === id ? { ...each, ...edit } : each)));
  // The date, isDated and unreadableDueAt change in one edit so that they cannot drift apart. A
  // change without a problem text stores an empty one, which clears the earlier message, and an
  // emptied date sets isDated to false.
  return (
    <FormSection title="Parcelas">
      <div className="c12 manual-rows">
        {installments.map(({ id, number, dueAt, unreadableDueAt, amount }) => (
          <FormGrid key={id}>
            <Input
              className="c2"
              label="Parcela"
              isReplaced
              value={number}
              onChange={({ target }) => change(id, { number: target.value })}
            />
            <DateField
              className="c3"
              label="Vencimento"
              value={dueAt}
              error={unreadableDueAt}
              onChange={(date, unreadable = '') =>
                change(id, { dueAt: date, isDated: date !== '', unreadableDueAt: unreadable })
              }
            />
            <MoneyField
              className="c3"
              label="Valor (R$)"
              value={amount}
              onChange={(typed) => change(id, { amount: typed })}
            />
          </FormGrid>
        ))}
        <Button size="sm" tone="ghost" icon={<Plus className="icon" />} onClick={onAdd}>
          Adicionar parcela
        </Button>
      </div>
    </FormSection>
  );
}
