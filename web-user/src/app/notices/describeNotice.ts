import type { NoticeItem } from './noticeStack.ts';

/** What support needs to know of a notice. */
export function noticeDetails({ notice, at }: Pick<NoticeItem, 'notice' | 'at'>): string {
  const { source, status, code, message, rid } = notice;
  const lines = {
    source,
    status,
    code,
    message,
    request_id: rid,
    time: new Date(at).toISOString(),
  };
  return Object.entries(lines)
    .filter(([, value]) => value !== undefined && value !== '')
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n');
}
