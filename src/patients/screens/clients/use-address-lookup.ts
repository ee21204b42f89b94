import { useEffect, useRef, useState } from 'react';
import { clientsUseCases } from '@/container/index.ts';
import { onlyDigits } from '@/lib/tax-numbers.ts';
import type { PostalAddress } from '@/patients/model/postal-address.ts';

export interface AddressLookup {
  status: 'idle' | 'loading' | 'found' | 'not_found' | 'error' | 'invalid';
  message: string;
}

const IDLE: AddressLookup = { status: 'idle', message: '' };
const LOADING: AddressLookup = { status: 'loading', message: 'Consultando CEP…' };

/** Finds the address of a postal code. Each new question, and leaving the screen, ends the one before. */
export function useAddressLookup(onFound: (address: PostalAddress) => void) {
  const [addressLookup, setLookup] = useState(IDLE);
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);

  function endLookup() {
    running.current?.abort();
    setLookup(IDLE);
  }

  async function lookUpAddress(zipCode: string): Promise<void> {
    endLookup();
    if (onlyDigits(zipCode).length < 8) return;
    const request = new AbortController();
    running.current = request;
    setLookup(LOADING);
    const result = await clientsUseCases.lookupAddressByCep.execute(zipCode, request.signal);
    if (result.status === 'aborted') return;
    setLookup({ status: result.status, message: result.message });
    if (result.status === 'found') onFound(result.address);
  }

  return { addressLookup, lookUpAddress, endLookup };
}
