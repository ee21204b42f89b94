import { useState } from 'react';
import { refuse } from '@/lib/refusal.ts';

/**
 * Asks once more about a payment whose balance is no longer the one that it was typed for. The balance on the screen is always
 * today's: entered by a colleague while somebody with half a payment was on the telephone, the same money counted twice.
 */
export function useBalanceCheck(typedFor: number, question: string): (balance: number) => void {
  const [known, setKnown] = useState(typedFor);
  return (balance) => {
    if (balance === known) return;
    setKnown(balance);
    refuse(question);
  };
}
