import { describe, expect, it } from 'vitest';
import { stripLeakedToolMarkup } from './leakedToolMarkup.ts';

const invoke = '<invoke name="Read">\n<parameter name="path">a.ts</parameter>\n</invoke>';
const calls = `<function_calls>\n${invoke}\n</function_calls>`;
const namespaced = calls.replace(/<\/?(?=function|invoke)/g, '$&antml:');

describe('stripLeakedToolMarkup', () => {
  it.each([
    { why: 'a block between paragraphs', text: `A\n\n${calls}\n\n\nB`, shown: 'A\n\nB' },
    { why: 'a block with a namespace', text: `A\n${namespaced}\nB`, shown: 'A\n\nB' },
    { why: 'a lone call', text: `${invoke}\n`, shown: '' },
    { why: 'a block, but not what follows on its last line', text: `${calls} B`, shown: ' B' },
    { why: 'several blocks in a row', text: `A\n${calls}\n${invoke}\n${calls}`, shown: 'A' },
    { why: 'an opening that nothing closes', text: 'A\n<function_calls>\nB', shown: 'A\n\nB' },
    { why: 'a closing that nothing opened', text: 'A\n</function_calls>\nB', shown: 'A\n\nB' },
  ])('removes $why', ({ text, shown }) => {
    expect(stripLeakedToolMarkup(text)).toBe(shown);
  });

  it.each([
    { why: 'code about tool calls', text: `\`\`\`xml\n${calls}\n\`\`\`` },
    { why: 'a call that nothing closes', text: 'A\n<invoke name="Read">\nB' },
    { why: 'a call closed only inside code', text: '<invoke name="a">\n```\n</invoke>\n```' },
    { why: 'a tag within a sentence', text: 'Write <invoke name="a"></invoke> to call it.' },
    { why: 'other tags', text: '<details>\n\n\n</details>\n<invoked>' },
  ])('leaves $why as it is', ({ text }) => {
    expect(stripLeakedToolMarkup(text)).toBe(text);
  });

  it.each([calls, namespaced, invoke])('shows no part of a call while it arrives', (markup) => {
    const text = `Before\n\n${markup}\n\nAfter`;
    for (let length = 0; length <= text.length; length += 1) {
      const shown = stripLeakedToolMarkup(text.slice(0, length), { streaming: true });
      expect('Before\n\nAfter'.startsWith(shown.trimEnd())).toBe(true);
    }
  });
});
