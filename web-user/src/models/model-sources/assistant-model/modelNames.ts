import type { Model } from '@qd/contracts/models.ts';

/** A model's name beside its subscription, which names its maker already. */
export function shortModelName(name: string): string {
  const gpt = /^GPT[\s-]+([\d.]+)\s+(.+)$/i.exec(name);
  if (gpt) return `${gpt[1]} ${gpt[2]}`;
  return name.replace(/^(?:Claude|GPT|Grok)[\s-]+/i, '') || name;
}

/** An id is never shortened. */
export function assistantName(
  { name, display_name }: Model,
  shorten?: (displayName: string) => string,
): string {
  if (!display_name) return name;
  return shorten ? shorten(display_name) : display_name;
}
