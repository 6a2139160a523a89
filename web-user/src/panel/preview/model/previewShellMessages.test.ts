import { expect, it } from 'vitest';
import {
  makePreviewShellMessage,
  parseAnnotateMessage,
  parsePreviewShellMessage,
} from './previewShellMessages.ts';

const parse = (data: object) => {
  const message = { type: 'qd-preview', v: 1, extra: true, ...data };
  return parsePreviewShellMessage(message) ?? parseAnnotateMessage(message);
};
const rect = { x: 1, y: 2, w: 3, h: 4 };
const pick = { kind: 'annotate_pick', selector: '#a', rect, path: '/' };
const long = (length: number) => 'x'.repeat(length);

it.each<{ data: object; result: object | null }>([
  {
    data: { kind: 'status', status: 'upstream_error', http_status: 502, frame_policy: long(300) },
    result: {
      kind: 'status',
      status: 'upstream_error',
      http_status: 502,
      frame_policy: long(200),
    },
  },
  { data: { kind: 'status', status: 'fine' }, result: null },
  { data: { kind: 'status', status: 'ok', v: 2 }, result: null },
  { data: { kind: 'status', status: 'ok', type: 'other' }, result: null },
  {
    data: { kind: 'location', path: '/a', title: long(300), annotatable: 1 },
    result: { kind: 'location', cross_origin: false, path: '/a', title: long(200) },
  },
  { data: { kind: 'location', path: '//evil.example' }, result: null },
  {
    data: { kind: 'location', cross_origin: true, path: '/a' },
    result: { kind: 'location', cross_origin: true },
  },
  { data: { ...pick, label: '', snippet: 7, pos: { x: 1 } }, result: pick },
  { data: { ...pick, rect: { ...rect, w: Infinity } }, result: null },
  { data: { ...pick, selector: '' }, result: null },
  { data: { ...pick, path: `/${long(2048)}` }, result: null },
  {
    data: { kind: 'annotate_rect', selector: '#a', rect: 'gone' },
    result: { kind: 'annotate_rect', selector: '#a' },
  },
  { data: { kind: 'annotate_mark', n: 50 }, result: { kind: 'annotate_mark', n: 50 } },
  { data: { kind: 'annotate_mark', n: 51 }, result: null },
  { data: { kind: 'annotate_mark', n: 2.5 }, result: null },
  { data: { kind: 'key', key: 'Enter' }, result: null },
  {
    data: { kind: 'open_window', path: '/a', url: 'https://example.com/' },
    result: { kind: 'open_window', path: '/a' },
  },
  { data: { kind: 'open_window', path: '//x', url: 'javascript:alert(1)' }, result: null },
])('reads $data', ({ data, result }) => {
  expect(parse(data)).toEqual(result);
});

it('writes messages in the same form', () => {
  expect(makePreviewShellMessage('navigate', { path: '/a' })).toEqual({
    type: 'qd-preview',
    v: 1,
    kind: 'navigate',
    path: '/a',
  });
});
