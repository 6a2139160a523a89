/** A model's name below the heading of its subscription, which names its maker already. */
export function shortModelName(name: string): string {
  const gpt = /^GPT[\s-]+([\d.]+)\s+(.+)$/i.exec(name);
  if (gpt) return `${gpt[2]} ${gpt[1]}`;
  return name.replace(/^(?:Claude|GPT|Grok)\b[\s-]*/i, '') || name;
}
