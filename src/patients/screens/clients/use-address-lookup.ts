import { useEffect, useRef, useState } from 'react';
import type { RecordForm } from '@/app/record-form.ts';
import { clientsUseCases } from '@/container/patients.ts';
import { readFields } from '@/lib/stored-values.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { CLIENT_ADDRESS_FIELDS } from '@/patients/model/client.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { fillAddress } from '@/patients/model/postal-address.ts';

export interface AddressLookup {
  status: 'idle' | 'loading' | 'found' | 'not_found' | 'error' | 'invalid';
  message: string;
}

const IDLE: AddressLookup = { status: 'idle', message: '' };

/** Finds the address of a postal code that the user typed: one that was corrected by hand must survive all else. */
export function useAddressLookup({ changes, update }: RecordForm<ClientForm>): AddressLookup {
  const [lookup, setLookup] = useState(IDLE);
  const lastCode = useRef('');
  const code = onlyDigits(changes.zipCode ?? '');
  useEffect(() => {
    if (code === lastCode.current) return;
    lastCode.current = code;
    if (code.length < 8) return setLookup(IDLE);
    const request = new AbortController();
    setLookup({ status: 'loading', message: 'Consultando CEP…' });
    clientsUseCases.lookupAddressByCep.execute(code, request.signal).then((result) => {
      if (result.status === 'aborted') return;
      setLookup({ status: result.status, message: result.message });
      if (result.status !== 'found') return;
      update((form) => fillAddress(readFields(form, CLIENT_ADDRESS_FIELDS, String), result.address));
    });
    return () => request.abort();
  }, [code, update]);
  return lookup;
}
