import { useCallback, useEffect, useState } from 'react';
import {
  forgetCheckoutReturn,
  parseCheckoutReturn,
  type CheckoutResult,
} from '#account/plus/index.ts';

export interface PayReturn {
  payReturn: CheckoutResult | null;
  clearPayReturn: () => void;
}

/** What the payment page has said in the address that it led back to. A reload doesn't say it again. */
export function usePayReturn(): PayReturn {
  const [payReturn, setPayReturn] = useState(() => parseCheckoutReturn(window.location.search));
  useEffect(forgetCheckoutReturn, []);
  const clearPayReturn = useCallback(() => setPayReturn(null), []);
  return { payReturn, clearPayReturn };
}
