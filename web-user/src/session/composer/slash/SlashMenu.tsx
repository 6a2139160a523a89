import type { SlashCommand } from '@qd/contracts/slashCommand.ts';
import type { TextPair } from '@qd/core/text.ts';
import { Suspense, useLayoutEffect, useState } from 'react';
import { latePart } from '#app/late-parts/index.ts';
import { useT } from '#kit/text/useT.ts';
import type { LoadedCommands } from './commandSource.ts';
import './slash.css';
import type { SlashGroup } from './slashCommands.ts';
import { Heading, Option, startsOf } from './slashRows.tsx';

const texts = {
  menu: { zh: '斜杠命令', en: 'Slash commands' },
  loading: { zh: '正在读取命令…', en: 'Loading commands…' },
  failed: { zh: '读取命令失败：{msg}', en: 'Couldn’t load commands: {msg}' },
  none: { zh: '没有匹配的命令', en: 'No matching commands' },
} satisfies Record<string, TextPair>;

/** With more commands than this, only those in view are in the page. */
const MAX_PLAIN_ROWS = 50;

const LongSlashList = latePart(async () => (await import('./LongSlashList.tsx')).LongSlashList);

export interface SlashMenuProps {
  id: string;
  loaded: LoadedCommands;
  groups: readonly SlashGroup[];
  /** The one that Enter takes. */
  current: SlashCommand | undefined;
  onPoint: (command: SlashCommand) => void;
  onChoose: (command: SlashCommand) => void;
}

/** The commands that match what the user types, above the text area, which keeps the focus. */
export function SlashMenu(props: SlashMenuProps) {
  const { id, loaded, groups } = props;
  const t = useT();
  // The long list draws what is in view, so it needs the element from its first moment on.
  const [list, setList] = useState<HTMLElement | null>(null);
  useLayoutEffect(() => {
    list?.scrollTo({ top: 0 });
  }, [list, groups]);

  const count = groups.reduce((sum, { commands }) => sum + commands.length, 0);
  return (
    <div
      ref={setList}
      id={id}
      className="slash-menu"
      role="listbox"
      aria-label={t(texts.menu)}
      // The text area keeps the focus.
      onPointerDown={(event) => event.preventDefault()}
    >
      <Note loaded={loaded} isEmpty={count === 0} />
      {count <= MAX_PLAIN_ROWS ? (
        <ShortList {...props} count={count} />
      ) : (
        list && (
          <Suspense>
            <LongSlashList {...props} list={list} count={count} />
          </Suspense>
        )
      )}
    </div>
  );
}

function Note({ loaded, isEmpty }: { loaded: LoadedCommands; isEmpty: boolean }) {
  const t = useT();
  switch (loaded.state) {
    case 'none':
    case 'loading':
      return <p className="slash-note">{t(texts.loading)}</p>;
    case 'failed':
      return <p className="slash-note">{t(texts.failed, { msg: t(loaded.error) })}</p>;
    case 'loaded':
      return isEmpty && <p className="slash-note">{t(texts.none)}</p>;
  }
}

export type SlashListProps = SlashMenuProps & { count: number };

function ShortList({ groups, ...rest }: SlashListProps) {
  const t = useT();
  const starts = startsOf(groups);
  return groups.map(({ source, label, commands }, group) => (
    <div key={source} role="group" aria-label={t(label)}>
      <Heading label={label} />
      {commands.map((command, at) => (
        <Option key={command.name} {...rest} command={command} position={starts[group]! + at} />
      ))}
    </div>
  ));
}
