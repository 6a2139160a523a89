import type { LocalService } from '@qd/local-service';
import type { Chat, Tab } from './openTab.ts';

/** What a step finds. */
export interface Moment {
  service: LocalService;
  tab: Tab;
  /** Those that are open in all browsers. */
  tabs: readonly Tab[];
  projects: readonly string[];
  /** Chooses among what there is. */
  n: number;
  /** Text that nobody has written yet. */
  newText: () => string;
  /** Closes the tab and opens it again with the same chats. */
  reload: () => Promise<void>;
  restart: () => Promise<void>;
  /** Restarts the service, which for a while is there and can't read anything. */
  restartSlowly: () => Promise<void>;
  /** Another fork is wanted. With its id: that one was made. */
  noteFork: (madeId?: string) => void;
  /** The timer is to fire once more. */
  noteRun: (timer: string) => void;
  /** All who have loaded their inbox are to hear of it. */
  noteNews: (notificationId: string) => void;
}

export interface StepKind {
  /** How often it comes, beside the others. */
  weight: number;
  play: (moment: Moment) => unknown;
  /** The next step waits for its end. */
  isAwaited?: true;
}

export const step = (weight: number, play: StepKind['play']): StepKind => ({ weight, play });
export const pause = (weight: number, play: StepKind['play']): StepKind => ({
  ...{ weight, play },
  isAwaited: true,
});
/** A step with a chat that the tab lists. */
export const withChat = (weight: number, play: (id: string, moment: Moment) => unknown): StepKind =>
  step(weight, (moment) => {
    const ids = moment.tab.listed();
    return ids.length > 0 ? play(ids[moment.n % ids.length]!, moment) : undefined;
  });
export const inChat = (weight: number, play: (chat: Chat, moment: Moment) => unknown): StepKind =>
  withChat(weight, (id, moment) => play(moment.tab.look(id), moment));

export const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
