import { expect, vi } from 'vitest';
import type { Desk, StoredChat } from './openDesk.ts';
import { confirmSent, nameOf, standingIn, type Told } from './user.ts';

/** A task whose page went before it had its answer may leave an empty chat. */
export const hasBegun = ({ texts }: StoredChat) => texts.length > 0;

/** Each text that was sent stands in one message, where it was sent. */
export function expectMessages(desk: Desk, told: Told, timeout: number): Promise<void> {
  const sorted = (chats: Iterable<readonly [string | undefined, string[]]>) =>
    Object.fromEntries([...chats].map(([name, texts]) => [name, texts.toSorted()]));
  return vi.waitFor(
    () => {
      const chats = desk.chats().filter(hasBegun);
      for (const [place, window] of told.waiting) {
        const text = standingIn({ told, window }, place);
        if (chats.some(({ texts }) => texts.includes(text))) confirmSent({ told, window }, place);
      }
      expect(sorted(chats.map((chat) => [nameOf(told, chat), chat.texts])), 'messages').toEqual(
        sorted(told.sent),
      );
    },
    { timeout },
  );
}
