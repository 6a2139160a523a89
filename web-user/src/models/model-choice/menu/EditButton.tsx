import { Icon, IconButton } from '#kit/ui/index.ts';

export interface EditButtonProps {
  label: string;
  onClick: () => void;
}

/** Leads from a heading of the menu to its settings. The arrow keys reach it like a row. */
export function EditButton({ label, onClick }: EditButtonProps) {
  return (
    <IconButton
      role="menuitem"
      tabIndex={-1}
      size="sm"
      icon={<Icon name="edit" size={14} />}
      label={label}
      onClick={onClick}
    />
  );
}
