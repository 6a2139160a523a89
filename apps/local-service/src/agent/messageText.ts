import type { UserMessage } from './agent.ts';

/** What a message is about. It may consist of notes on a page, or of files alone. */
export function textOf({
  text,
  attachments = [],
}: Pick<UserMessage, 'text' | 'attachments'>): string {
  const notes = attachments.flatMap(({ annotations = [] }) => annotations as { text?: string }[]);
  const said = text?.trim() || notes.map((note) => note.text).join('\n');
  return said || attachments.map(({ name }) => name).join(', ');
}
