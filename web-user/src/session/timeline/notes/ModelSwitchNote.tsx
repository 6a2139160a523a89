/*
 * Writes one line about a change of model: a lead, the model or its source, then a remark if there
 * is one. `withManagedSource` first adapts the change with the ids from the context, and the lead
 * and the remark are taken from its result, not from the row.
 */
import {
  compactionNote,
  modelSwitchLead,
  withManagedSource,
} from '@qd/core/domain/notices/modelSwitch.ts';
import { use } from 'react';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { NotesContext } from '../rows/rowContexts.ts';
import type { RowProps } from '../rows/rowRenderer.ts';
import './notes.css';

/**
 * One shared list, so the default is the same object at each drawing.
 */
const NO_KEYS: readonly string[] = [];

/** The agent goes on with another model, or with the same from another source. */
export function ModelSwitchNote({ row }: RowProps<'status'>) {
  const t = useT();
  const { modelName, subscriptionName, managedByokIds = NO_KEYS } = use(NotesContext);
  // A row without details of the switch can only show its own text.
  if (!row.modelSwitch) {
    return (
      <div className="msw" role="note">
        {row.text}
      </div>
    );
  }

  const change = withManagedSource(row.modelSwitch, managedByokIds);
  const { to, sourceOnly, sourceRef, sourceMsg } = change;
  const ownSource = sourceMsg ? t(sourceMsg) : change.source;
  // The subscription's name goes first. If it is missing or empty, the translated message or the
  // plain source stands in.
  const source = (sourceRef && subscriptionName?.(sourceRef)) || ownSource;
  const remark = t(compactionNote(change));

  return (
    <div className="msw" role="note">
      <Icon name="swap" size={13} />
      <span>
        {t(modelSwitchLead(change))}
        {sourceOnly && source ? (
          <b>{source}</b>
        ) : (
          <>
            <b>{(!sourceOnly && modelName?.(to)) || to}</b>
            {source && ` · ${source}`}
          </>
        )}
        {remark && ` · ${remark}`}
      </span>
    </div>
  );
}
