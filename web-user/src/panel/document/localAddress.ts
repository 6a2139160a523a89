import { parsePort } from '../preview-links/previewLink.ts';
import { withoutOpenEnd } from './withoutEnd.ts';

/** The address of a server on this computer or in the local network, such as an agent starts. */
export interface LocalAddress {
  port: number;
  /** May be empty. */
  path: string;
  /** Host, port and path as they were written. */
  addr: string;
}

const HOST = [
  'localhost',
  String.raw`127(?:\.\d{1,3}){3}`,
  String.raw`10(?:\.\d{1,3}){3}`,
  String.raw`172\.(?:1[6-9]|2\d|3[01])(?:\.\d{1,3}){2}`,
  String.raw`192\.168(?:\.\d{1,3}){2}`,
].join('|');
const ADDRESS = String.raw`(?:https?://)?(${HOST}):(\d{2,5})(?!\d)(/[\w\-.~!$&'()*+,;=:@%/?#]*)?`;
const WHOLE_ADDRESS = new RegExp(`^${ADDRESS}$`, 'i');
const ADDRESS_IN_TEXT = new RegExp(String.raw`(?<![\w.@/-])${ADDRESS}`, 'gi');
const LOCAL_URL = new RegExp(String.raw`^(?:https?://)?(?:${HOST})(?:[:/]|$)`, 'i');

/** Reads a text that is one local address and nothing else. */
export function parseLocalAddress(text: string): LocalAddress | undefined {
  const match = WHOLE_ADDRESS.exec(text.trim());
  const address = match && toAddress(match);
  return address?.path === (match?.[3] ?? '') ? address : undefined;
}

/** The local addresses in running text, without the punctuation behind them. */
export function findLocalAddresses(text: string) {
  return Array.from(text.matchAll(ADDRESS_IN_TEXT)).flatMap((match) => {
    const address = toAddress(match);
    if (!address) return [];
    const cutOff = (match[3] ?? '').length - address.path.length;
    return { address, start: match.index, end: match.index + match[0].length - cutOff };
  });
}

export function isLocalUrl(url: string): boolean {
  return LOCAL_URL.test(url);
}

function toAddress([, host, portText = '', path = '']: RegExpExecArray): LocalAddress | undefined {
  const port = parsePort(portText);
  if (port === undefined) return undefined;
  const cleanPath = withoutOpenEnd(path, ".,;:!?'*");
  return { port, path: cleanPath, addr: `${host}:${portText}${cleanPath}` };
}
