// Markdown of replies: safe whatever the agent writes, and cheap while it streams. Place the
// components in an element of class "md".

export { collectRefs, EMPTY_REFS, type MarkdownRefs } from './engine/refs.ts';
export { MarkdownEnvProvider, type MarkdownEnv } from './env.ts';
export { MarkdownBlocks } from './MarkdownBlocks.tsx';
export { plainTextOf } from './plainText.ts';
export { StreamingMarkdown } from './StreamingMarkdown.tsx';
export { CodeCopyButton } from './view/CodeCopyButton.tsx';
export { CodeFrame } from './view/CodeFrame.tsx';
