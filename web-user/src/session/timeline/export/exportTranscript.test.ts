import type { TimelineItem } from '@qd/core/domain/fold/timelineItem.ts';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { exportTranscriptMarkdown } from './exportTranscript.ts';

beforeEach(() => {
  initI18n({ initial: 'en' });
});

const tool = (name: string, fields = {}) => ({
  kind: 'tool',
  tool: { tool_call_id: name, tool: name, phase: 'finished', ...fields },
});
const items = [
  { kind: 'user', text: 'Make it faster' },
  { kind: 'thinking', text: 'Hm' },
  tool('Read'),
  tool('Bash', { exit_code: 1 }),
  tool('Edit', { phase: 'started' }),
  { kind: 'assistant', text: 'Done.' },
  { kind: 'result', files: ['a.ts'] },
  { kind: 'user', text: '' },
  { kind: 'user', text: '', autoResume: true },
  { kind: 'user', text: '', spawnNote: { status: 'done', title: 'Port it' } },
  { kind: 'mswitch', to: 'GPT-6.1', source: 'Plus', compacted: false },
  { kind: 'result', files: ['a.ts', 'b.ts'] },
  { kind: 'result' },
  tool('Read'),
] as TimelineItem[];
const options = {
  title: 'Uploads',
  agent: 'Claude',
  stepLabel: ({ tool: name }: { tool: string }) => name,
};

it('writes every turn in order', () => {
  expect(exportTranscriptMarkdown(items, { ...options, project: 'harbor', model: 'Opus' })).toBe(`\
# Uploads

> harbor · Claude · Opus

**You**: Make it faster

- ✓ Read
- ! Bash
- · Edit

**Claude**：Done.

### Changes (1 file)
- \`a.ts\`

_已换用新的模型来源，已自动继续_

_“Port it” finished and reported back_

_已切换到 GPT-6.1 · Plus · 上下文未压缩_

### Changes (2 files)
- \`a.ts\`
- \`b.ts\`

- ✓ Read
`);
});

it('counts the lines that the last turn has changed', () => {
  const lastTurnFiles = [
    { path: 'a.ts', patch: '@@ -1 +1,2 @@\n-a\n+b\n+c' },
    { path: 'b.ts', patch: '@@ -0,0 +1 @@\n+d' },
  ];
  const changed = items.slice(0, 7);
  expect(exportTranscriptMarkdown(changed, { ...options, lastTurnFiles })).toMatch(
    /\n### Changes \(\+3 −1\)\n- `a\.ts` \+2 −1\n- `b\.ts` \+1 −0\n$/,
  );
  const going = [...changed, tool('Edit')] as TimelineItem[];
  expect(exportTranscriptMarkdown(going, { ...options, lastTurnFiles })).toContain('(1 file)');
  expect(exportTranscriptMarkdown([], options)).toBe('# Uploads\n\n> Claude\n');
});

it('keeps a text that begins with code or a heading apart from the name', () => {
  const blocks = [
    { kind: 'user', text: '```\nnpm test\n```' },
    { kind: 'assistant', text: '## Result\nFine.' },
  ] as TimelineItem[];
  expect(exportTranscriptMarkdown(blocks, options)).toMatch(
    /\*\*You\*\*: \n\n```\nnpm test\n```\n\n\*\*Claude\*\*：\n\n## Result\nFine\.\n$/,
  );
});
