/*
 * Draws the small toggle that pins a row or takes its pin away. It holds no state: icon, label and
 * pressed state follow `isPinned`, and a click changes nothing until the owner passes a new value.
 */
import { sidebarTexts } from '#app/session-lists/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon, IconButton } from '#kit/ui/index.ts';

export interface PinButtonProps {
  isPinned: boolean;
  /** Of what names the row, where there are many. */
  rowNameId?: string;
  onToggle: () => void;
}

export function PinButton({ isPinned, rowNameId, onToggle }: PinButtonProps) {
  const t = useT();
  return (
    <IconButton
      icon={<Icon name={isPinned ? 'pin-fill' : 'pin'} size={14} />}
      size="sm"
      label={t(isPinned ? sidebarTexts.unpin : sidebarTexts.pin)}
      pressed={isPinned}
      aria-describedby={rowNameId}
      onClick={onToggle}
    />
  );
}
