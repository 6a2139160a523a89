import { lookUp } from '@qd/core/lookUp.ts';
import { VendorIcon } from '#kit/ui/index.ts';
import { providerName } from '#models/model-choice/index.ts';

/** Whose models a provider's subscription is known for. */
const VENDORS: Readonly<Record<string, string>> = { chatgpt: 'openai', claude: 'anthropic' };

export interface SubscriptionIconProps {
  provider: string;
  /** In pixels. */
  size?: number;
}

/** The mark of a provider, else its first letter. */
export function SubscriptionIcon({ provider, size = 20 }: SubscriptionIconProps) {
  return <VendorIcon vendor={lookUp(VENDORS, provider) ?? providerName(provider)} size={size} />;
}
