import type { TextPair } from '../../text.ts';
import type { ModelSwitch } from '../fold/timelineItem.ts';

/** The source that the models of the paid plan come from. */
export const PLUS_SOURCE = 'Plus';

const SWITCH_LEAD_MSG: TextPair = { zh: '已切换到 ', en: 'Switched to ' };
const COMPACTED_SWITCH_LEAD_MSG: TextPair = {
  zh: '已压缩对话，切换到 ',
  en: 'Chat compacted — switched to ',
};
const CONTEXT_TOO_LARGE_MSG: TextPair = {
  zh: '对话太长，未能压缩，建议新开会话',
  en: 'This chat is too long to compact. Try starting a new session',
};
const NOT_COMPACTED_MSG: TextPair = { zh: '上下文未压缩', en: 'Context not compacted' };
const NO_COMPACT_NOTE_MSG: TextPair = { zh: '', en: '' };

export function modelSwitchLead({ compacted }: ModelSwitch): TextPair {
  return compacted ? COMPACTED_SWITCH_LEAD_MSG : SWITCH_LEAD_MSG;
}

/** The Chinese notice of a switch, in three parts so that the name between them can stand out. */
export function modelSwitchNoticeParts(change: ModelSwitch): {
  pre: string;
  name: string;
  post: string;
} {
  const { to, source, sourceOnly } = change;
  const pre = modelSwitchLead(change).zh;
  if (sourceOnly && source) return { pre, name: source, post: '' };
  return { pre, name: to, post: source ? ` · ${source}` : '' };
}

/** An own key that the paid plan manages is shown as the plan. */
export function withManagedSource<Switch extends ModelSwitch>(
  change: Switch,
  managedKeyIds: readonly string[],
): Switch {
  if (change.byokRef === undefined || !managedKeyIds.includes(change.byokRef)) return change;
  const { sourceMsg: _sourceMsg, ...rest } = change;
  return { ...rest, source: PLUS_SOURCE } as Switch;
}

/** What became of the chat's earlier text; empty when there is nothing to say. */
export function compactionNote({ compacted, compactResult }: ModelSwitch): TextPair {
  if (compactResult === 'context_too_large') return CONTEXT_TOO_LARGE_MSG;
  const isNotCompacted = compacted === false && compactResult !== 'skipped';
  return isNotCompacted ? NOT_COMPACTED_MSG : NO_COMPACT_NOTE_MSG;
}
