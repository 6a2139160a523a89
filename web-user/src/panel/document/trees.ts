import type remarkRehype from 'remark-rehype';

// A document is first a tree of Markdown, then one of the elements that show it.

type Convert = ReturnType<typeof remarkRehype>;

export type MarkdownTree = Parameters<Convert>[0];
export type MarkdownNode = MarkdownTree['children'][number];

export type ElementTree = Exclude<ReturnType<Convert>, Promise<undefined>>;
export type ElementNode = ElementTree['children'][number];
