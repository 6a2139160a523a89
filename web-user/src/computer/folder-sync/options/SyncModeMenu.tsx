import type { TextPair } from '@qd/core/text.ts';
import { useRef, useState } from 'react';
import { useT } from '#kit/text/useT.ts';
import { IconButton, Popover } from '#kit/ui/index.ts';
import { SyncModeOverride } from './SyncModeOverride.tsx';
import './syncOptions.css';

const texts = {
  button: { zh: '同步方式', en: 'Sync mode' },
  menu: { zh: '任务同步方式', en: 'Task sync mode' },
  title: { zh: '本任务同步方式', en: 'Sync mode for this task' },
  project: { zh: '项目', en: 'project' },
} satisfies Record<string, TextPair>;

/** Lets the user choose how the files of one chat are kept in step. */
export function SyncModeMenu({ sessionId }: { sessionId: string }) {
  const t = useT();
  const button = useRef<HTMLButtonElement>(null);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <IconButton
        ref={button}
        icon="cloud"
        label={t(texts.button)}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      <Popover
        open={isOpen}
        onClose={() => setIsOpen(false)}
        anchor={button}
        label={t(texts.menu)}
        align="end"
        className="so-pop"
      >
        <SyncModeOverride
          target={{ session_id: sessionId }}
          from={texts.project}
          title={texts.title}
        />
      </Popover>
    </>
  );
}
