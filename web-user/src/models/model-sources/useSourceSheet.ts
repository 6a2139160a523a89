import type { ByokConfig, ModelConfig } from '@qd/contracts/models.ts';
import { useEffect, useRef, useState } from 'react';
import { isManagedByok, keyModels } from './providers/index.ts';
import { sourcesOf } from './sourcesOf.ts';

/** The one sheet that is open over the sources. */
export type SourceSheet =
  | { kind: 'key'; editing?: ByokConfig }
  /** The models of the plan, and those that are paid with the balance. */
  | { kind: 'plus' | 'balance' };

export interface SourceSheetOptions {
  config: ModelConfig;
  /** A link asks for the sheet of this source. */
  editByok: string | undefined;
  onEditByokDone: (() => void) | undefined;
  locked: boolean;
}

export interface SourceSheetState {
  current: SourceSheet | undefined;
  open: (sheet: SourceSheet) => void;
  close: () => void;
}

export function useSourceSheet(options: SourceSheetOptions): SourceSheetState {
  const { config, editByok, onEditByokDone, locked } = options;
  const [current, setCurrent] = useState<SourceSheet>();
  const handled = useRef<string>(undefined);

  function close(): void {
    setCurrent(undefined);
    if (editByok) onEditByokDone?.();
  }

  // The configuration is loaded again and again, and each link opens its sheet once.
  useEffect(() => {
    if (!editByok || editByok === handled.current) return;
    handled.current = editByok;
    const wanted = sheetOf(editByok, config, locked);
    // oxlint-disable-next-line react/set-state-in-effect -- the link is followed once, after the sources are known
    if (wanted) setCurrent(wanted);
    else onEditByokDone?.();
  }, [editByok, config, locked, onEditByokDone]);

  // The plan ended while its models were being chosen.
  const isOver = locked && current?.kind === 'plus';
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- its owner has to learn of it too
    if (isOver) close();
    // oxlint-disable-next-line react/exhaustive-deps -- once, when it is over
  }, [isOver]);

  return { current: isOver ? undefined : current, open: setCurrent, close };
}

function sheetOf(id: string, config: ModelConfig, locked: boolean): SourceSheet | undefined {
  const key = config.byoks?.find(({ byok_id }) => byok_id === id);
  if (key && !isManagedByok(key)) return { kind: 'key', editing: key };
  if (key) return keyModels(key).length > 0 && !locked ? { kind: 'plus' } : undefined;
  const isBalance = id === 'tolvenar' && config.platform && sourcesOf(config).hasBalance;
  return isBalance ? { kind: 'balance' } : undefined;
}
