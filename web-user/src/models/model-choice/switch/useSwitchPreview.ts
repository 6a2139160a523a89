import type { SwitchPreview } from '@qd/contracts/modelSwitch.ts';
import { useEffect, useRef, useState } from 'react';
import type { SwitchChoice } from '../switchRequests.ts';
import { previewedChange, type ModelSwitchChange } from './modelSwitch.ts';

/** A switch that the user has asked for. */
export interface PendingSwitch {
  choice: SwitchChoice;
  /** What the new model and its source are called. */
  target: string;
  source: string;
  /**
   *   asking ──no need to shorten the chat──→ switched
   *      └──it is needed, or unknown──→ confirming ──yes──→ switched
   */
  state: 'asking' | 'confirming';
  preview?: SwitchPreview;
}

export interface SwitchPreviewOptions {
  /** Asks the service what the switch would do. */
  preview: (choice: SwitchChoice) => Promise<SwitchPreview>;
  onChange: (change: ModelSwitchChange) => void;
}

export interface SwitchSteps {
  pending?: PendingSwitch;
  /** Takes the place of a switch that is still pending. */
  start: (pending: Omit<PendingSwitch, 'state' | 'preview'>) => Promise<void>;
  confirm: () => void;
  cancel: () => void;
}

/** Switches only after the user knows that it costs them a part of their chat. */
export function useSwitchPreview({ preview, onChange }: SwitchPreviewOptions): SwitchSteps {
  const [pending, setPending] = useState<PendingSwitch>();
  // The switch whose answer counts: one that was cancelled or replaced may still be answered.
  const latest = useRef<PendingSwitch>(undefined);
  useEffect(() => () => void (latest.current = undefined), []);

  function show(next: PendingSwitch | undefined): void {
    latest.current = next;
    setPending(next);
  }

  function finish({ choice, target, preview: answer }: PendingSwitch): void {
    show(undefined);
    onChange(previewedChange(choice, target, answer));
  }

  return {
    pending,
    async start(wanted) {
      const asking: PendingSwitch = { ...wanted, state: 'asking' };
      show(asking);
      let answer: SwitchPreview | undefined;
      try {
        answer = await preview(wanted.choice);
      } catch {
        // The user then decides without knowing more.
      }
      if (latest.current !== asking) return;
      if (answer?.compact_needed === false) finish({ ...asking, preview: answer });
      else show({ ...asking, state: 'confirming', preview: answer });
    },
    confirm() {
      if (pending) finish(pending);
    },
    cancel: () => show(undefined),
  };
}
