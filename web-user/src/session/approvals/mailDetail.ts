import type { TextPair } from '@qd/core/text.ts';
import { approvalCardTexts as texts } from './cardTexts.ts';

/** An e-mail that waits for the user's consent, as its card shows it. */
export interface MailDetail {
  rows: { name: MailHeader; value: string }[];
  body: string;
  /** The first recipient. */
  to?: string;
}

/** In the order in which they are shown. */
const HEADERS = ['from', 'to', 'cc', 'bcc', 'subject'] as const;
export type MailHeader = (typeof HEADERS)[number];

const ALIASES = new Map<string, MailHeader | 'body'>([
  ...HEADERS.map((name) => [name, name] as const),
  ['发件人', 'from'],
  ['收件人', 'to'],
  ['抄送', 'cc'],
  ['密送', 'bcc'],
  ['主题', 'subject'],
  ['正文', 'body'],
  ['body', 'body'],
]);

const HEADER_LINE = /^([^:：]{0,8})\s*[:：]\s*(.*)$/;

/** Reads header lines in either language, and takes everything else for the text of the e-mail. */
export function parseMailDetail(detail = ''): MailDetail {
  const rows: MailDetail['rows'] = [];
  const body: string[] = [];
  let isInBody = false;

  for (const line of detail.split('\n')) {
    const [, label = '', value = ''] = (!isInBody && HEADER_LINE.exec(line)) || [];
    const name = ALIASES.get(label.trim().toLowerCase());
    if (name === 'body') {
      isInBody = true;
      if (value) body.push(value);
    } else if (name) {
      rows.push({ name, value: value.trim() });
    } else if (isInBody || line.trim()) {
      body.push(line);
    }
  }
  rows.sort((a, b) => HEADERS.indexOf(a.name) - HEADERS.indexOf(b.name));
  const to = rows.find(({ name }) => name === 'to')?.value;
  return { rows, body: body.join('\n').trim(), to };
}

export const mailHeaderTexts: Readonly<Record<MailHeader, TextPair>> = {
  from: texts.mailFrom,
  to: texts.mailTo,
  cc: texts.mailCc,
  bcc: texts.mailBcc,
  subject: texts.mailSubject,
};
