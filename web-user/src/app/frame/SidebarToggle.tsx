import { useT } from '#kit/text/useT.ts';
import { IconButton } from '#kit/ui/index.ts';
import { frameTexts } from './frameTexts.ts';

export interface SidebarToggleProps {
  isCollapsed: boolean;
  onToggle: () => void;
}

export function SidebarToggle({ isCollapsed, onToggle }: SidebarToggleProps) {
  const t = useT();
  return (
    <IconButton
      className="qd-sb-tg"
      label={t(isCollapsed ? frameTexts.expand : frameTexts.collapse)}
      icon="sidebar"
      aria-expanded={!isCollapsed}
      onClick={onToggle}
    />
  );
}
