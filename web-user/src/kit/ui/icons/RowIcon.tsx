import { Icon } from './Icon.tsx';
import type { IconName } from './icons.ts';

const ROW_ICONS = {
  chev: 'chev',
  check: 'check',
  shield: 'shield',
  minus: 'minus',
  file: 'file',
  brain: 'brain',
  close: 'close',
  list: 'list',
  ext: 'ext',
  book: 'book',
  search: 'search',
  image: 'image',
  // In the rows of a transcript, code is what was edited.
  code: 'edit',
  term: 'term',
  test: 'test',
  camera: 'camera',
  globe: 'globe',
} as const satisfies Record<string, IconName>;

export type RowIconName = keyof typeof ROW_ICONS;

/** What a step of the agent was about. */
export const ROW_ICON_BY_KIND = {
  read: 'book',
  search: 'search',
  image: 'image',
  edit: 'code',
  run: 'term',
  test: 'test',
  shot: 'camera',
  web: 'globe',
} as const satisfies Record<string, RowIconName>;

export interface RowIconProps {
  name: RowIconName;
  className?: string;
}

/** The small icon in the gutter beside a row of the transcript. */
export function RowIcon({ name, className }: RowIconProps) {
  return <Icon name={ROW_ICONS[name]} className={className ? `qd-ri ${className}` : 'qd-ri'} />;
}
