/*
 * Lays out permission pickers, the introduction to full access and three pane headers. There is
 * one picker for each mode, then three with a special prop: in the cloud without the warning, with
 * a cap, and read-only. Each picker keeps its own choice, and nothing is saved.
 */
import { PERMISSION_MODES, type PermissionMode } from '@qd/contracts/config.ts';
import { useState } from 'react';
import { sessionViewTexts } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import {
  FullAccessIntroDialog,
  PermissionPicker,
  type PermissionPickerProps,
} from '#session/permissions/index.ts';
import { SessionPaneHeader } from '#session/session-page/header/index.ts';

/** What an agent may do, for tasks in the cloud and on devices, and the tops of idle panes. */
export default function Permissions() {
  const t = useT();
  const [isIntroOpen, setIsIntroOpen] = useState(false);
  // Serves for both cancel and confirm, so confirming leaves the pickers as they are. The dialog
  // is mounted only while open and starts anew each time.
  const close = () => setIsIntroOpen(false);
  return (
    <>
      <div className="gal-line">
        {PERMISSION_MODES.map((mode) => (
          <Picker key={mode} value={mode} />
        ))}
        <Picker value="full" cloud fullWarn={false} />
        <Picker value="ask" cap="auto" />
        <Picker value="auto" readOnly />
      </div>
      <Button onClick={() => setIsIntroOpen(true)}>Introduction</Button>
      {isIntroOpen && <FullAccessIntroDialog isCloud onCancel={close} onConfirm={close} />}
      {(['idle', 'running', 'waiting'] as const).map((state) => (
        <SessionPaneHeader
          key={state}
          title={t(sessionViewTexts.opening)}
          state={state}
          onClose={() => undefined}
        />
      ))}
    </>
  );
}

/**
 * The value passed in is only the first one. The local value and onChange come after the spread,
 * so they replace those of the props and the picker responds to a choice.
 */
function Picker(props: PermissionPickerProps) {
  const [value, setValue] = useState<PermissionMode>(props.value);
  return <PermissionPicker {...props} value={value} onChange={setValue} />;
}
