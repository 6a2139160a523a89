/*
 * Builds a segmented control from the given modes, in their order and with translated names, and
 * passes everything else through. The type parameter ties onChange to the modes a caller deals in.
 */
import type { SyncSettings } from '@qd/contracts/sync.ts';
import { useT } from '#kit/text/useT.ts';
import { SegmentedControl } from '#kit/ui/index.ts';
import { modeNameTexts } from './syncModes.ts';

export interface SyncModeSelectProps<Mode extends SyncSettings['mode']> {
  label: string;
  /**
   * Undefined while the mode hasn't been loaded.
   */
  value: Mode | undefined;
  modes: readonly Mode[];
  onChange: (mode: Mode) => void;
  disabled?: boolean;
  busy?: boolean;
}

export function SyncModeSelect<Mode extends SyncSettings['mode']>({
  modes,
  ...control
}: SyncModeSelectProps<Mode>) {
  const t = useT();
  return (
    <SegmentedControl
      {...control}
      options={modes.map((value) => ({ value, label: t(modeNameTexts[value]) }))}
    />
  );
}
