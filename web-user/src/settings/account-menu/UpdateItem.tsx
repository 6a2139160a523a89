import { useT } from '#kit/text/useT.ts';
import { Icon, MenuItem } from '#kit/ui/index.ts';
import {
  isReadyToInstall,
  updateItemState,
  useVersionLabel,
  type useUpdateController,
} from '../updates/index.ts';

export interface UpdateItemProps extends NonNullable<ReturnType<typeof useUpdateController>> {
  onClose: () => void;
}

/** The app's own update, with the step that is next. */
export function UpdateItem({ ctl, snap, onClose }: UpdateItemProps) {
  const t = useT();
  const { status, restarting } = snap;
  const { label, meta, tip, icon, busy } = updateItemState(status, t, {
    current: useVersionLabel(),
    restarting,
  });

  function takeNextStep(): void {
    // What comes next is a question about the restart.
    if (isReadyToInstall(status)) onClose();
    // A failure shows as the new state of the update.
    void ctl.go().catch(() => undefined);
  }

  return (
    <MenuItem
      icon={<Icon name={icon} />}
      meta={meta}
      title={tip}
      keepOpen
      aria-busy={busy}
      aria-disabled={busy}
      onSelect={takeNextStep}
    >
      {label}
    </MenuItem>
  );
}
