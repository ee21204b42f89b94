/*
 * Looks up a CNPJ or a CEP when the user leaves its field, and fills the answer into the company
 * form. The two constants describe what differs between the codes, and useCompanyLookup does the
 * work for either. It returns a field that wraps the form's own binding, so edits must go through
 * its onChange: that is where the change counter rises by which late answers are recognized.
 */
import { type ReactNode, useRef, useState } from 'react';
import type { CompanyForm } from '@/admin/model/company-form.ts';
import {
  mapCepLookupToProfile,
  mapCnpjLookupToProfile,
  mergeLookupIntoForm,
} from '@/admin/model/company-lookup.ts';
import type { ProfileFieldOrigin } from '@/admin/model/company-profile.ts';
import { attempt } from '@/app/outcomes.ts';
import type { BoundField, RecordForm } from '@/app/record-form.ts';
import { companyUseCases } from '@/container/admin.ts';
import { taxNumberOf } from '@/lib/tax-numbers.ts';
import type { PlainObject } from '@/lib/values.ts';
import { fillFields, StatusMark, type StatusTone } from '@/ui/index.ts';

interface CompanyLookup {
  field: 'cnpj' | 'zipCode';
  /**
   * Exact length, counted after taxNumberOf has reduced the typed text.
   */
  digits: number;
  ask: (digits: string) => Promise<PlainObject>;
  /**
   * Both mappers have to share this signature, since the hook calls them without knowing which one
   * it has.
   */
  read: typeof mapCnpjLookupToProfile;
  origin: ProfileFieldOrigin;
  wrongLength: string;
  running: string;
  found: string;
  failed: string;
}

export const CNPJ_LOOKUP: CompanyLookup = {
  field: 'cnpj',
  digits: 14,
  ask: companyUseCases.lookupCnpj,
  read: mapCnpjLookupToProfile,
  origin: 'auto_cnpj',
  wrongLength: 'Informe um CNPJ com 14 dígitos.',
  running: 'Consultando Receita Federal...',
  found: 'CNPJ consultado com sucesso. Campos preenchidos automaticamente.',
  failed: 'Falha ao consultar o CNPJ.',
};

export const CEP_LOOKUP: CompanyLookup = {
  field: 'zipCode',
  digits: 8,
  ask: companyUseCases.lookupCep,
  read: mapCepLookupToProfile,
  origin: 'auto_cep',
  wrongLength: 'Informe um CEP com 8 dígitos.',
  running: 'Consultando CEP...',
  found: 'CEP consultado com sucesso.',
  failed: 'Falha ao consultar o CEP.',
};

const HINT = 'Digite e saia do campo — preenchimento automático via BrasilAPI.';

export interface LookupField extends BoundField<string> {
  helper: ReactNode;
  onBlur: () => void;
}

/** A code that fills other fields once the user, having changed it, leaves its field. */
export function useCompanyLookup(form: RecordForm<CompanyForm>, lookup: CompanyLookup) {
  const [status, setStatus] = useState<{ tone: StatusTone; text: string } | null>(null);
  const [isRunning, setIsRunning] = useState(false);
  const [isWrong, setIsWrong] = useState(false);
  // Numbers the edits. Pasting a code raises it from 0 to 1; leaving asks with 1, and a good
  // answer sets answered to 1, so leaving again asks nothing.
  const changes = useRef(0);
  // Merely passing through the field must not replace an address that somebody corrected.
  const answered = useRef(0);
  const bound = form.field(lookup.field);

  // An edit makes any running query stale, so its running state, message and length error go at
  // once.
  function change(text: string) {
    changes.current += 1;
    setIsRunning(false);
    setIsWrong(false);
    setStatus(null);
    bound.onChange(text);
  }

  async function leave() {
    const digits = taxNumberOf(bound.value);
    const asked = changes.current;
    // Both counters start at 0, so a code loaded with the form isn't looked up until it is edited.
    // A failed query leaves answered behind, and leaving the field again repeats it.
    if (asked === answered.current || digits === '' || isRunning) return;
    if (digits.length !== lookup.digits) return setIsWrong(true);
    setIsRunning(true);
    const reply = await attempt(
      () => lookup.ask(digits),
      lookup.failed,
      undefined,
      (text) => asked === changes.current && setStatus({ tone: 'warning', text }),
    );
    // By now the field may name another company, or another place.
    if (asked !== changes.current) return;
    // Reached only by the answer to the latest edit; a stale one must not switch off the flag of a
    // newer query.
    setIsRunning(false);
    if (!reply) return;
    answered.current = asked;
    fillFields(() =>
      form.update((current) => mergeLookupIntoForm(current, lookup.read(reply), lookup.origin)),
    );
    setStatus({ tone: 'success', text: lookup.found });
  }

  const field: LookupField = {
    ...bound,
    // In the summary of errors it would take the focus back to the field that was just left.
    error: bound.error ?? (isWrong ? lookup.wrongLength : undefined),
    helper: (
      <span role="status">
        {isRunning && lookup.running}
        {!isRunning && (status ? <StatusMark tone={status.tone}>{status.text}</StatusMark> : HINT)}
      </span>
    ),
    onChange: change,
    onBlur: leave,
  };
  return { field, isRunning };
}
