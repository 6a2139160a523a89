import { Icon } from './Icon.tsx';

export function EditIcon() {
  return <Icon name="edit" data-icon="edit" />;
}

export function TrashIcon() {
  return <Icon name="trash" data-icon="trash" />;
}
