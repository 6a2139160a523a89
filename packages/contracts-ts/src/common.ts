export interface ErrorCodeMeta {
  /** The HTTP status that the service answers with. */
  readonly http: number;
  /** What the user reads when the service sends no text of its own. */
  readonly hint: string;
}

/** The service's error codes. Their order counts: a bare status takes the first code that fits. */
export const ErrorCodeMeta = {
  UNAUTHENTICATED: { http: 401, hint: '登录已失效，请重新登录' },
  FORBIDDEN: { http: 403, hint: '没有权限执行此操作' },
  NOT_FOUND: { http: 404, hint: '要找的内容不存在或已被删除' },
  INVALID_ARGUMENT: { http: 400, hint: '填写的内容有误，请检查后重试' },
  ENTITLEMENT_REQUIRED: { http: 402, hint: '需要有效套餐，请购买或续费' },
  PLAN_REQUIRED: { http: 402, hint: '开通 Plus 后即可运行' },
  LIMIT_EXCEEDED: { http: 429, hint: '已达到数量上限' },
  RATE_LIMITED: { http: 429, hint: '操作太频繁，请稍后再试' },
  ENV_NOT_READY: { http: 409, hint: '云主机还没准备好（开通中、恢复中或已停机），请稍后再试' },
  STALE_EPOCH: { http: 409, hint: '会话已在其他地方更新，请刷新后重试' },
  CONFLICT: { http: 409, hint: '当前状态下无法执行此操作，请刷新后重试' },
  FOLDER_NOT_AUTHORIZED: { http: 409, hint: '这台电脑还没有授权访问该项目的本地目录' },
  NOT_IMPLEMENTED: { http: 501, hint: '该功能暂未开放' },
  UPSTREAM_UNAVAILABLE: { http: 503, hint: '服务暂时不可用，请稍后重试' },
  INTERNAL: { http: 500, hint: '服务出了点问题，请稍后重试' },
} as const satisfies Record<string, ErrorCodeMeta>;

export type ErrorCode = keyof typeof ErrorCodeMeta;

/** The JSON body of an error answer, and the payload of a realtime error frame. */
export interface ErrorBody {
  code: ErrorCode;
  message?: string;
  details?: Record<string, unknown>;
  request_id?: string;
}

/** Words that the service sends for display: in one language, or in each one that it has. */
export type ServiceText = string | { zh?: string; en?: string };

export const HARNESS_IDS = [
  'claude_code',
  'codex',
  'pi',
  'opencode',
  'hermes',
  'deepseek_dsh',
] as const;
export type HarnessId = (typeof HARNESS_IDS)[number];

export const EFFORT_LEVELS = ['minimal', 'low', 'medium', 'high', 'xhigh', 'max', 'ultra'] as const;
export type EffortLevel = (typeof EFFORT_LEVELS)[number];

/** Which piece of a list is asked for. Without a cursor it is the first. */
export interface PageRequest {
  cursor?: string;
  limit?: number;
}

/** The states of the paid plan's subscription. */
export const SUBSCRIPTION_STATES = [
  'none',
  'pending',
  'active',
  'past_due',
  'canceled_pending',
  'expired',
] as const;
export type SubscriptionState = (typeof SUBSCRIPTION_STATES)[number];
