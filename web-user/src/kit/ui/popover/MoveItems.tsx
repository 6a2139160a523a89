import { commonWords } from '../../text/commonWords.ts';
import { useT } from '../../text/useT.ts';
import { Icon } from '../icons/Icon.tsx';
import { MenuItem } from './MenuItem.tsx';

/** Moves something past the one beside it. What is missing isn't possible. */
export interface Moves {
  up?: (() => void) | undefined;
  down?: (() => void) | undefined;
}

/** In the menu of what can be dragged, for those who don't drag. */
export function MoveItems({ moves, hasIcons }: { moves: Moves; hasIcons?: boolean }) {
  const t = useT();
  return (
    <>
      <MenuItem
        icon={hasIcons && <Icon name="arrowup" />}
        aria-disabled={!moves.up}
        onSelect={moves.up}
      >
        {t(commonWords.moveUp)}
      </MenuItem>
      <MenuItem
        icon={hasIcons && <Icon name="arrowdown" />}
        aria-disabled={!moves.down}
        onSelect={moves.down}
      >
        {t(commonWords.moveDown)}
      </MenuItem>
    </>
  );
}
