/*
 * Turns the service's execution records into the requests that the views show, and puts their
 * outcome into words. A record is converted first, which settles its status and duration; the
 * status text then reads just those two fields. Both steps use null for a duration that isn't
 * known.
 */
import type { ExecRecord } from '@qd/contracts/machine.ts';
import { parseTimeMs } from '@qd/core/time.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { joinTexts, plain } from '../../machines/placeTexts.ts';
import type { ExecRequest } from '../execViews.ts';

const outcomes: Readonly<Record<string, TextPair>> = {
  failed: commonWords.failed,
  timed_out: { zh: '超时', en: 'Timed out' },
  cancelled: commonWords.stopped,
  interrupted: { zh: '已中断', en: 'Interrupted' },
  denied: commonWords.denied,
};

/** How a request ended and how long it took. */
export function execRequestStatusText({ status, durationMs }: ExecRequest): TextPair {
  if (status === 'running') return commonWords.running;
  // A status without an entry in `outcomes` adds no word, so a duration may stand alone; the dash
  // is for requests with neither.
  const parts = [
    lookUp(outcomes, status),
    durationMs === null ? undefined : plain(durationText(durationMs)),
  ].filter((part) => part !== undefined);
  return parts.length > 0 ? joinTexts(parts) : plain('—');
}

function durationText(ms: number): string {
  // Seconds are never turned into minutes: 850 gives "850 ms", 90,000 gives "90.0 s".
  return ms < 1_000 ? `${Math.round(ms)} ms` : `${(ms / 1_000).toFixed(1)} s`;
}

/** What the service keeps of a request, in the form that the program of this computer uses. */
export function execRecordToRequest(record: ExecRecord): ExecRequest {
  const { record_id, op, summary = '', result, started_at, ended_at } = record;
  const startMs = parseTimeMs(started_at);
  const endMs = parseTimeMs(ended_at);
  // An end before the start, as clocks that disagree can give, counts as no duration rather than a
  // negative one.
  const isTimed = result !== 'running' && startMs !== undefined && endMs !== undefined;
  return {
    requestId: record_id,
    op,
    summary,
    status: result === 'timeout' ? 'timed_out' : result,
    durationMs: isTimed && endMs >= startMs ? endMs - startMs : null,
  };
}
