import type { OperationId } from '@qd/contracts/calls.ts';
import {
  kelvaneOperations,
  PENDING_OPERATIONS,
  type HttpMethod,
} from '@qd/contracts/operations.ts';
import { isRecord } from '../json.ts';
import { lookUp } from '../lookUp.ts';

/** The HTTP request that carries an operation. */
export interface RequestPlan {
  method: HttpMethod;
  /** Below the API base. */
  url: string;
  /** JSON; for GET and DELETE the parameters stand in the URL instead. */
  body?: string;
}

type Params = Readonly<Record<string, unknown>>;

/** Fails for an unknown operation and for a path parameter that is missing or no single segment. */
export function planRequest(operation: OperationId, request: object = {}): RequestPlan {
  const params = request as Params;
  const spec = lookUp(kelvaneOperations, operation) ?? lookUp(PENDING_OPERATIONS, operation);
  if (!spec) throw new Error(`未知操作 ${operation}`);

  const pathNames = new Set<string>();
  const path = spec.path.replace(/\{(\w+)\}/g, (_placeholder, name: string) => {
    pathNames.add(name);
    const text = textOf(params[name]);
    if (!text) throw new Error(`${operation} 缺少路径参数 ${name}`);
    // Escaping leaves points alone, and such a segment would lead to another operation's path.
    if (text === '.' || text === '..') throw new Error(`${operation} 路径参数 ${name} 不合法`);
    return encode(text);
  });

  const { method } = spec;
  if (method !== 'GET' && method !== 'DELETE') {
    return { method, url: path, body: JSON.stringify(params) };
  }
  const pairs = Object.entries(params)
    .filter(([name]) => !pathNames.has(name))
    .flatMap(([name, value]) => queryPairs(name, value, params, spec.query));
  return { method, url: pairs.length > 0 ? `${path}?${query(pairs)}` : path };
}

type QueryPair = readonly [name: string, value: string];

/** Lists and records don't travel in a URL, but for the page that is asked for. */
function queryPairs(
  name: string,
  value: unknown,
  params: Params,
  queryKeys: readonly string[],
): QueryPair[] {
  if (name === 'page' && isRecord(value)) {
    return flattenPage(value, queryKeys).filter(
      ([pageName]) => pageName === 'page' || !textOf(params[pageName]),
    );
  }
  const text = textOf(value);
  return text ? [[name, text]] : [];
}

/** The query of a page request. Its cursor goes by the name that the operation lists. */
function flattenPage({ cursor, limit }: Params, queryKeys: readonly string[]): QueryPair[] {
  const pairs: QueryPair[] = [
    [queryKeys.includes('page') ? 'page' : 'cursor', textOf(cursor)],
    ['limit', textOf(limit)],
  ];
  return pairs.filter(([, value]) => value);
}

function query(pairs: readonly QueryPair[]): string {
  return pairs.map(([name, value]) => `${encode(name)}=${encode(value)}`).join('&');
}

/** A text, number or boolean as text; empty for everything else. */
function textOf(value: unknown): string {
  switch (typeof value) {
    case 'string':
    case 'number':
    case 'boolean':
      return String(value);
    default:
      return '';
  }
}

function encode(text: string): string {
  // Escaping throws on half a character, which a cut text may end with.
  return encodeURIComponent(text.toWellFormed());
}
