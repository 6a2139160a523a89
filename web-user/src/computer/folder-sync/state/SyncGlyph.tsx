/*
 * Draws the cloud sign for a sync look: an arrowed cloud for 'up' and 'down', a struck-out one for
 * 'off' and a plain one for the rest. The state goes into class names for the stylesheet, and the
 * sign is hidden from screen readers, so its user has to supply the words.
 */
import { createLucideIcon } from 'lucide-react';
import { classNames, Icon } from '#kit/ui/index.ts';
import './syncState.css';
import type { SyncLook } from './syncLook.ts';

const CLOUD = 'M5 16.75A7 7 0 1 1 15.71 9h1.79a4.5 4.5 0 0 1 1.5 8.742';
/**
 * The arrow is a path with its own class, so that styles can address it apart from the cloud.
 */
const cloudWith = (name: string, arrow: string) =>
  createLucideIcon(name, [
    ['path', { d: CLOUD, key: 'cloud' }],
    ['path', { d: arrow, className: 'sync-arrow', key: 'arrow' }],
  ]);
/**
 * Built once for the module: a component made during a render would be a new type each time and be
 * mounted afresh.
 */
const ARROWS = {
  up: cloudWith('cloud-up', 'M12 13v8m-3-5 3-3 3 3'),
  down: cloudWith('cloud-down', 'M12 13v8m-3-3 3 3 3-3'),
};

/** A folder's state in one sign. Of an arrow, only that moves, and only while files do. */
export function SyncGlyph({ look, hot, need }: Pick<SyncLook, 'look' | 'hot' | 'need'>) {
  const Arrow = look === 'up' || look === 'down' ? ARROWS[look] : undefined;
  return (
    <span className={classNames('sync-glyph', look, hot && 'hot')} aria-hidden>
      {Arrow ? (
        <Arrow size={16} strokeWidth={1.75} />
      ) : (
        <Icon name={look === 'off' ? 'cloud-off' : 'cloud'} />
      )}
      {need && <i />}
    </span>
  );
}
