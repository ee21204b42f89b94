import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { RecordForm } from '@/app/record-form.ts';
import { clientsUseCases } from '@/container/patients.ts';
import { readFields } from '@/lib/stored-values.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import { CLIENT_ADDRESS_FIELDS } from '@/patients/model/client.ts';
import type { ClientForm } from '@/patients/model/client-form.ts';
import { fillAddress, mapCepReply, type PostalAddress } from '@/patients/model/postal-address.ts';
import { fillFields } from '@/ui/index.ts';

export interface AddressLookup {
  status: 'idle' | 'loading' | 'found' | 'not_found' | 'error' | 'invalid';
  message: string;
  /** For each postal code that the user types. */
  ask: (zipCode: string) => void;
}

const IDLE = { status: 'idle', message: '' } as const;

/**
 * Finds the address of a postal code that is being typed. One that a form was opened with has its address: what was
 * corrected by hand must survive, also in a form that was left behind.
 */
export function useAddressLookup({ form, changes, update }: RecordForm<ClientForm>): AddressLookup {
  const [lookup, setLookup] = useState<Omit<AddressLookup, 'ask'>>(IDLE);
  const [typed, setTyped] = useState('');
  const lastFound = useRef<PostalAddress>(undefined);
  const code = onlyDigits(changes.zipCode ?? '');
  const isWanted = code.length === 8 && code === onlyDigits(typed);
  const readAddress = useEffectEvent(() => readFields(form, CLIENT_ADDRESS_FIELDS, String));
  useEffect(() => {
    // The form is closed; the next one may come back with the same code.
    if (code === '') setTyped('');
    if (!isWanted) return setLookup(IDLE);
    const request = new AbortController();
    const asked = readAddress();
    setLookup({ status: 'loading', message: 'Consultando CEP…' });
    clientsUseCases.lookupAddressByCep.execute(code, request.signal).then((result) => {
      if (result.status === 'aborted') return;
      setLookup({ status: result.status, message: result.message });
      const earlier = lastFound.current;
      if (result.status !== 'found' && !earlier) return;
      // Without an answer the address is typed by hand, not left as that of the code before.
      const address = result.status === 'found' ? result.address : mapCepReply({}, code);
      lastFound.current = address;
      fillFields(() =>
        update((latest) =>
          fillAddress(readFields(latest, CLIENT_ADDRESS_FIELDS, String), address, { asked, earlier }),
        ),
      );
    });
    return () => request.abort();
  }, [code, isWanted, update]);
  return { ...lookup, ask: setTyped };
}
