import {
  parsePreviewLink,
  PREVIEW_LINK_PATTERN,
  previewLinkLabel,
  type PreviewLinkTarget,
} from '../preview-links/previewLink.ts';
import { findLocalAddresses, parseLocalAddress, type LocalAddress } from './localAddress.ts';
import type { MarkdownNode, MarkdownTree } from './trees.ts';
import { withoutEnd } from './withoutEnd.ts';

/**
 * Turns what leads to a running web app into elements of its own: `preview-link` for links to a
 * project's preview, `site-preview` for addresses on this computer. Code blocks stay as they are.
 */
export function linkifyPreviews(tree: MarkdownTree): void {
  linkifyChildren(tree);
}

function linkifyChildren(parent: { children: MarkdownNode[] }): void {
  parent.children = parent.children.flatMap(linkify);
}

function linkify(node: MarkdownNode): MarkdownNode[] {
  if (node.type === 'text') return linkifyText(node.value);
  if (node.type === 'inlineCode') return [previewOf(node.value) ?? node];
  if (node.type === 'link') return [previewOf(node.url) ?? node];
  if ('children' in node) linkifyChildren(node);
  return [node];
}

function linkifyText(text: string): MarkdownNode[] {
  const links = Array.from(text.matchAll(PREVIEW_LINK_PATTERN)).flatMap((match) => {
    const route = withoutEnd(match[0], ".,;:!?'*)");
    const target = parsePreviewLink(route);
    const end = match.index + route.length;
    return target ? { node: previewLink(target), start: match.index, end } : [];
  });
  return splitAt(links, text, (rest) => {
    const addresses = findLocalAddresses(rest).map(({ address, ...place }) => ({
      node: sitePreview(address),
      ...place,
    }));
    return splitAt(addresses, rest, (value) => [{ type: 'text', value }]);
  });
}

/** Puts the found nodes in their places. What lies between them goes through `ofText`. */
function splitAt(
  found: { node: MarkdownNode; start: number; end: number }[],
  text: string,
  ofText: (text: string) => MarkdownNode[],
): MarkdownNode[] {
  const nodes: MarkdownNode[] = [];
  let position = 0;
  for (const { node, start, end } of found) {
    if (start > position) nodes.push(...ofText(text.slice(position, start)));
    nodes.push(node);
    position = end;
  }
  if (position < text.length) nodes.push(...ofText(text.slice(position)));
  return nodes;
}

function previewOf(text: string): MarkdownNode | undefined {
  const target = parsePreviewLink(text);
  if (target) return previewLink(target);
  const address = parseLocalAddress(text);
  return address && sitePreview(address);
}

function previewLink(target: PreviewLinkTarget): MarkdownNode {
  const { projectId, port, path } = target;
  const label = previewLinkLabel(target);
  return namedElement('preview-link', label, {
    'data-project': projectId,
    'data-port': String(port),
    'data-path': path,
  });
}

function sitePreview({ port, path, addr }: LocalAddress): MarkdownNode {
  return namedElement('site-preview', addr, { 'data-port': String(port), 'data-path': path });
}

function namedElement(name: string, label: string, data: Record<string, string>): MarkdownNode {
  return {
    // Any kind of node that may stand in a line: its data says which element it becomes.
    type: 'emphasis',
    data: { hName: name, hProperties: { ...data, 'data-addr': label } },
    children: [{ type: 'text', value: label }],
  };
}
