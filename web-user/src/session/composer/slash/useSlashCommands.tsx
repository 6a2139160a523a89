import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import {
  useDeferredValue,
  useEffect,
  useId,
  useMemo,
  useState,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
} from 'react';
import { isComposing } from '#kit/text/composing.ts';
import { useLatest } from '#kit/ui/index.ts';
import { useCommandLoader, type SlashCommandSource } from './commandSource.ts';
import {
  applySlashCommand,
  filterSlashCommands,
  groupSlashCommands,
  isSelectable,
  slashQueryAt,
  type SlashGroup,
} from './slashCommands.ts';
import { SlashMenu } from './SlashMenu.tsx';
import { optionId } from './slashRows.tsx';

export interface SlashCommandsOptions {
  source: SlashCommandSource | undefined;
  text: string;
  /** 0 while the text area is left. */
  caret: number;
  /** Puts a chosen command into the composer. */
  apply: (text: string, caret: number) => void;
  field: RefObject<HTMLTextAreaElement | null>;
}

export interface SlashCommands {
  open: boolean;
  /** Tells whether the key belonged to the menu. */
  onKeyDown: (event: KeyboardEvent) => boolean;
  inputProps: object;
  menu: ReactNode;
}

const NO_GROUPS: readonly SlashGroup[] = [];

/** Offers the agent's commands while the user types one at the start of a message. */
export function useSlashCommands({
  source,
  text,
  caret,
  apply,
  field,
}: SlashCommandsOptions): SlashCommands {
  const menuId = useId();
  const query = source && slashQueryAt(text, caret);
  // The query at which the user closed the menu, or that a chosen command has left.
  const [isDismissed, setDismissed] = useState(false);
  const [appliedQuery, setAppliedQuery] = useState<string>();
  if (query === undefined && isDismissed) setDismissed(false);
  if (query === undefined && appliedQuery !== undefined) setAppliedQuery(undefined);
  const isOpen = query !== undefined && !isDismissed && query !== appliedQuery;

  const { loaded, ensure } = useCommandLoader(source);
  const latestEnsure = useLatest(ensure);
  const sourceKey = source?.key;
  useEffect(() => {
    if (isOpen) latestEnsure.current();
  }, [isOpen, sourceKey, latestEnsure]);

  const shownQuery = useDeferredValue(query ?? '');
  const commands = loaded.state === 'loaded' ? loaded.commands : undefined;
  const groups = useMemo(() => matchingGroups(commands, shownQuery), [commands, shownQuery]);
  const choices = useMemo(() => selectableOf(groups), [groups]);
  const [active, setActive] = useState({ choices, index: 0 });
  const index = active.choices === choices ? active.index : 0;

  function choose(command: SlashCommand): void {
    if (!isSelectable(command)) return;
    const next = applySlashCommand(text, caret, command);
    setAppliedQuery(slashQueryAt(next.text, next.caret));
    apply(next.text, next.caret);
    field.current?.focus();
  }

  function onKeyDown(event: KeyboardEvent): boolean {
    if (!isOpen || isComposing(event.nativeEvent)) return false;
    const isHandled = handleKey(event);
    if (isHandled) {
      event.preventDefault();
      // Else Escape would also stop the task.
      event.stopPropagation();
    }
    return isHandled;
  }

  function handleKey({ key, shiftKey }: KeyboardEvent): boolean {
    if (key === 'Escape') {
      setDismissed(true);
      return true;
    }
    const isBehind = shownQuery !== query;
    const typed = isBehind ? selectableOf(matchingGroups(commands, query ?? '')) : choices;
    const isEnter = key === 'Enter' && !shiftKey;
    if (isEnter && loaded.state === 'loading') return true;
    // A command that doesn't exist isn't sent as a message. One that couldn't be looked up is.
    if (typed.length === 0) return isEnter && loaded.state === 'loaded';

    if (key === 'ArrowDown' || key === 'ArrowUp') {
      const step = key === 'ArrowDown' ? 1 : -1;
      if (!isBehind) setActive({ choices, index: (index + step + typed.length) % typed.length });
      return true;
    }
    if (!isEnter && key !== 'Tab') return false;
    choose(typed[isBehind ? 0 : index]!);
    return true;
  }

  const current = choices[index];
  return {
    open: isOpen,
    onKeyDown,
    inputProps: source
      ? {
          'aria-autocomplete': 'list',
          'aria-haspopup': 'listbox',
          'aria-controls': isOpen ? menuId : undefined,
          'aria-activedescendant': isOpen && current ? optionId(menuId, current) : undefined,
        }
      : {},
    menu: isOpen && (
      <SlashMenu
        id={menuId}
        loaded={loaded}
        groups={groups}
        current={current}
        onPoint={(command) => setActive({ choices, index: choices.indexOf(command) })}
        onChoose={choose}
      />
    ),
  };
}

function matchingGroups(
  commands: readonly SlashCommand[] | undefined,
  query: string,
): readonly SlashGroup[] {
  return commands ? groupSlashCommands(filterSlashCommands(commands, query)) : NO_GROUPS;
}

function selectableOf(groups: readonly SlashGroup[]): readonly SlashCommand[] {
  return groups.flatMap(({ commands }) => commands.filter(isSelectable));
}
