import type {
  Download,
  PageReply,
  PageRequest,
  Partition,
  PermissionRule,
  RequestInfo,
} from './partition.ts';

export type RuleSetters = Pick<
  Partition,
  'handle' | 'beforeRequest' | 'beforeSocket' | 'allowPermissions' | 'allowDownloads'
>;

/** What the host has laid down for a partition, and how it applies. */
export interface PartitionRules {
  readonly setters: RuleSetters;
  /** Whether the host itself judges who may send requests to this address. */
  hasRequestRule: (url: string) => boolean;
  /** Null: refused, or there is no handler. */
  answer: (info: RequestInfo, request: PageRequest) => Promise<PageReply | null>;
  mayDownload: (download: Download) => boolean;
  mayUse: PermissionRule;
  /** The origins whose handshakes the host rewrites. */
  socketOrigins: () => string[];
  /** Null: no rule concerns the address. */
  socketHeaders: (url: string, headers: Headers) => Headers | null;
}

export function createPartitionRules(): PartitionRules {
  let handler: ((request: PageRequest) => Promise<PageReply>) | undefined;
  let permissionRule: PermissionRule = () => false;
  let downloadRule: (download: Download) => boolean = () => false;
  const requestRules: { prefix: string; mayPass: (request: RequestInfo) => boolean }[] = [];
  const socketRules = new Map<string, (headers: Headers) => Headers>();

  const rulesFor = (url: string) => requestRules.filter(({ prefix }) => url.startsWith(prefix));

  return {
    setters: {
      handle: (next) => {
        handler = next;
      },
      beforeRequest: (prefix, mayPass) => {
        requestRules.push({ prefix, mayPass });
      },
      beforeSocket: (socketOrigin, rewrite) => {
        socketRules.set(socketOrigin, rewrite);
      },
      allowPermissions: (rule) => {
        permissionRule = rule;
      },
      allowDownloads: (rule) => {
        downloadRule = rule;
      },
    },
    hasRequestRule: (url) => rulesFor(url).length > 0,
    async answer(info, request) {
      const mayPass = rulesFor(info.url).every((rule) => rule.mayPass(info));
      return mayPass && handler ? handler(request) : null;
    },
    mayDownload: (download) => downloadRule(download),
    mayUse: (permission, requester) => permissionRule(permission, requester),
    socketOrigins: () => [...socketRules.keys()],
    socketHeaders(url, headers) {
      return socketRules.get(new URL(url).origin)?.(headers) ?? null;
    },
  };
}
