import { useEffect } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useLatest } from '#kit/ui/index.ts';
import { openAccountSettings } from '#models/model-choice/index.ts';

/** In place of a dialog that would be of no use: the account's settings tell more. */
export function LeadToAccount({ onClose }: { onClose: () => void }) {
  const { bus } = useAppServices();
  const latestClose = useLatest(onClose);
  useEffect(() => {
    openAccountSettings(bus);
    latestClose.current();
  }, [bus, latestClose]);
  return null;
}
