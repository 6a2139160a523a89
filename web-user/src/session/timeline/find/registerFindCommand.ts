import type { Registries } from '@qd/core/registry/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { findTexts } from '#app/find/index.ts';
import { translate } from '#kit/text/language.ts';

export type FindRegistries = Pick<Registries, 'commands' | 'shortcuts'>;

interface FindCommand {
  /** One for each transcript on screen. The last one answers. */
  openers: (() => void)[];
  remove: () => void;
}

const commands = new WeakMap<FindRegistries, FindCommand>();

/** Offers finding among the app's commands while a transcript is on screen. Returns the undo. */
export function registerFindCommand(registries: FindRegistries, open: () => void): () => void {
  const command = commands.get(registries) ?? addCommand(registries);
  command.openers.push(open);

  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    const { openers, remove } = command;
    openers.splice(openers.lastIndexOf(open), 1);
    if (openers.length === 0) remove();
  };
}

function addCommand(registries: FindRegistries): FindCommand {
  const id = 'timeline.find';
  const openers: FindCommand['openers'] = [];
  const undo = joinUndos([
    registries.commands.register({
      id,
      get label() {
        return translate(findTexts.find);
      },
      keywords: ['搜索', 'find'],
      group: 'view',
      run: () => openers.at(-1)?.(),
    }),
    registries.shortcuts.register({
      id,
      keys: 'mod+f',
      command: id,
      scope: 'timeline',
      menu: true,
    }),
  ]);

  const command: FindCommand = {
    openers,
    remove() {
      commands.delete(registries);
      undo();
    },
  };
  commands.set(registries, command);
  return command;
}
