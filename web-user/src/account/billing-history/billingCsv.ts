import type { Translate } from '#kit/text/useT.ts';
import { accountTexts } from '../accountTexts.ts';
import { billingDay, billingTimeFull, type BillingRange } from './billingRange.ts';
import { billingStatusText, type BillingRow } from './billingRows.ts';
import { billingTexts as texts } from './billingTexts.ts';

const LINE_END = '\r\n';
/** Tells spreadsheets that the text is UTF-8. */
const BYTE_ORDER_MARK = '\uFEFF';
const RELEASE_AFTER_MS = 1000;

/** The lines as a table for spreadsheets. Amounts stay numbers there. */
export function billingCsv(rows: readonly BillingRow[], t: Translate): string {
  const { colItem, colAmount, colStatus } = accountTexts;
  const head = [texts.csvTime, colItem, colAmount, colStatus].map((column) => cell(t(column)));
  const lines = rows.map((row) => [
    cell(billingTimeFull(row.at)),
    cell(row.item),
    (row.unpaid ? Math.abs(row.amountUsd) : row.amountUsd).toFixed(2),
    cell(billingStatusText(row, t)),
  ]);
  const text = [head, ...lines].map((line) => line.join(',') + LINE_END).join('');
  return BYTE_ORDER_MARK + text;
}

export function billingCsvFileName({ from = 'all', to }: BillingRange, nowMs: number): string {
  return `billing-${from}-${to ?? billingDay(nowMs)}.csv`;
}

export function downloadCsv(name: string, text: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(new Blob([text], { type: 'text/csv;charset=utf-8' }));
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_AFTER_MS);
}

/** Spreadsheets would run a text that begins like a formula. */
function cell(text: string): string {
  const safe = /^[=+\-@\t\r]/.test(text) ? `'${text}` : text;
  return `"${safe.replaceAll('"', '""')}"`;
}
