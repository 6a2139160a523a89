import { use, useEffect, useState, type RefObject } from 'react';
import { UserTextClampContext } from '../rows/rowContexts.ts';

/** Whether a text is too long to show whole. Unknown until it was measured. */
export function useClampOverflow(
  element: RefObject<HTMLElement | null>,
  text: string,
): boolean | undefined {
  const measurer = use(UserTextClampContext);
  const [measured, setMeasured] = useState<{ text: string; isTooLong: boolean }>();

  useEffect(() => {
    if (!measurer || !element.current) return undefined;
    return measurer.watch(element.current, text, (isTooLong) => setMeasured({ text, isTooLong }));
  }, [measurer, element, text]);

  return measured?.text === text ? measured.isTooLong : measurer?.cached(text);
}
