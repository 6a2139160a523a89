import { ErrorCodeMeta, type ErrorBody, type ErrorCode } from '@qd/contracts/common.ts';
import { formatPair, type Language, type TextPair } from '../text.ts';

const NETWORK_ERROR_MSG: TextPair = {
  zh: '网络连接失败，请检查网络后重试',
  en: 'Network connection failed. Check your network and try again',
};
export const UNREADABLE_RESPONSE_MSG: TextPair = {
  zh: '服务返回了无法识别的内容，请稍后重试',
  en: 'The service returned a response we couldn’t read. Try again shortly',
};
export const GENERIC_ERROR_MSG: TextPair = { zh: '发生错误', en: 'Something went wrong' };
const MODEL_CHOICE_UNAVAILABLE = 'model_choice_unavailable';
export const MODEL_CHOICE_UNAVAILABLE_MSG: TextPair = {
  zh: '这个模型暂时不能在当前 Agent 里通过 Plus 使用，请换一个模型或模型来源',
  en: 'This model can’t be used through Plus in this agent right now. Choose another model or model source',
};

/** A failure that carries its text in both languages. */
export class ZhEnError extends Error {
  override name = 'ZhEnError';
  readonly msg: TextPair;

  constructor(msg: TextPair, options?: ErrorOptions) {
    super(msg.zh, options);
    this.msg = msg;
  }
}

/** The request never got an answer. `cause` is the transport's own failure, for diagnostics only. */
export class NetworkError extends Error {
  override name = 'NetworkError';
  readonly msg: TextPair | undefined;

  constructor(message?: string, options?: ErrorOptions) {
    super(message ?? NETWORK_ERROR_MSG.zh, options);
    this.msg = message === undefined ? NETWORK_ERROR_MSG : undefined;
  }
}

/** The service answered with an error, over HTTP or in a realtime frame. */
export class ApiError extends Error {
  override name = 'ApiError';
  /** One of `ErrorCode`, or whatever a realtime frame carried. */
  readonly code: string;
  /** The HTTP status; 0 for a realtime frame with an unknown code. */
  readonly status: number;
  readonly body: SocketErrorBody | undefined;
  readonly retryAfter: number | undefined;
  /** Set only when the client chose the text; otherwise `message` is the service's own. */
  readonly msg: TextPair | undefined;

  constructor(
    code: string,
    message: string,
    status: number,
    body?: SocketErrorBody,
    retryAfter?: number,
    msg?: TextPair,
  ) {
    super(message);
    this.code = code;
    this.status = status;
    this.body = body;
    this.retryAfter = retryAfter;
    this.msg = msg;
  }
}

/** The payload of a realtime error frame: an error body whose code may be unknown here. */
export interface SocketErrorBody extends Omit<ErrorBody, 'code'> {
  code: string;
}

export function errorCodeMetaOf(code: string): ErrorCodeMeta | undefined {
  return Object.hasOwn(ErrorCodeMeta, code) ? ErrorCodeMeta[code as ErrorCode] : undefined;
}

function isErrorBody(value: unknown): value is ErrorBody {
  if (typeof value !== 'object' || value === null) return false;
  const { code } = value as { code?: unknown };
  return typeof code === 'string' && errorCodeMetaOf(code) !== undefined;
}

function statusToCode(status: number): ErrorCode {
  if (status === 502 || status === 503 || status === 504) return 'UPSTREAM_UNAVAILABLE';
  // Several codes share these two; the general one fits an answer that names none.
  if (status === 429) return 'RATE_LIMITED';
  if (status === 409) return 'CONFLICT';
  const codes = Object.keys(ErrorCodeMeta) as ErrorCode[];
  return codes.find((code) => ErrorCodeMeta[code].http === status) ?? 'INTERNAL';
}

/** The client's own text for an error answer without a readable body. */
function statusTextMsg(status: number, code: ErrorCode): TextPair {
  if (status >= 500) {
    return {
      zh: '服务暂时不可用，请稍后重试',
      en: 'The service is temporarily unavailable. Try again shortly.',
    };
  }
  switch (code) {
    case 'UNAUTHENTICATED':
      return { zh: '登录已过期，请重新登录', en: 'Your session expired. Please sign in again' };
    case 'FORBIDDEN':
      return { zh: '没有权限执行这个操作', en: 'You don’t have permission to do this' };
    case 'NOT_FOUND':
      return { zh: '内容不存在或已被删除', en: 'This item doesn’t exist or was deleted' };
    case 'RATE_LIMITED':
      return {
        zh: '请求过于频繁，请稍后再试',
        en: 'Too many requests. Please try again later',
      };
    default:
      return formatPair(
        {
          zh: '请求失败（{status}），请稍后重试',
          en: 'Request failed ({status}). Try again shortly',
        },
        { status },
      );
  }
}

/** The text of a machine reason that the core knows. */
function reasonMessage(body: SocketErrorBody | undefined): TextPair | undefined {
  const isModelChoice =
    body?.code === 'INVALID_ARGUMENT' && body.details?.reason === MODEL_CHOICE_UNAVAILABLE;
  return isModelChoice ? MODEL_CHOICE_UNAVAILABLE_MSG : undefined;
}

export function toApiError(status: number, data: unknown, retryAfter?: number): ApiError {
  const body = isErrorBody(data) ? data : undefined;
  const code = body?.code ?? statusToCode(status);
  const msg = body ? reasonMessage(body) : statusTextMsg(status, code);
  const message = msg?.zh || body?.message || ErrorCodeMeta[code].hint;
  return new ApiError(code, message, status, body, retryAfter, msg);
}

export function socketErrorToApiError(frame: SocketErrorBody): ApiError {
  const meta = errorCodeMetaOf(frame.code);
  const reason = reasonMessage(frame);
  const msg = reason ?? (frame.message || meta ? undefined : GENERIC_ERROR_MSG);
  const message = reason?.zh || frame.message || meta?.hint || GENERIC_ERROR_MSG.zh;
  const body: SocketErrorBody = { code: frame.code };
  if (frame.message !== undefined) body.message = frame.message;
  if (frame.details !== undefined) body.details = frame.details;
  return new ApiError(frame.code, message, meta?.http ?? 0, body, undefined, msg);
}

/** The agent whose model was refused; null for any other failure. */
export function modelChoiceUnavailableDetails(error: unknown): { harness?: string } | null {
  const body = error instanceof ApiError ? error.body : isErrorBody(error) ? error : undefined;
  if (reasonMessage(body) === undefined) return null;
  const harness = body?.details?.harness;
  return typeof harness === 'string' && harness !== '' ? { harness } : {};
}

/** The machine reason that the service gave with its refusal. */
export function refusalReason(error: unknown): string | undefined {
  const reason = error instanceof ApiError ? error.body?.details?.reason : undefined;
  return typeof reason === 'string' ? reason : undefined;
}

/** What the user reads of any failure. */
export function errorText(error: unknown, language: Language = 'zh'): string {
  if (error instanceof Error) {
    const msg = textPairOf(error);
    if (msg) return msg[language];
    if (!(error instanceof ApiError)) return error.message;
    return error.message || errorCodeMetaOf(error.code)?.hint || GENERIC_ERROR_MSG[language];
  }
  if (isErrorBody(error)) {
    return reasonMessage(error)?.[language] || error.message || ErrorCodeMeta[error.code].hint;
  }
  return String(error);
}

export function isApiErrorCode(error: unknown, code: ErrorCode): error is ApiError {
  return error instanceof ApiError && error.code === code;
}

/** The failure of a transfer that the desktop host made for the page. */
export function failureToError(failure: {
  httpStatus?: number;
  body?: unknown;
}): ApiError | NetworkError {
  return failure.httpStatus ? toApiError(failure.httpStatus, failure.body) : new NetworkError();
}

function textPairOf(error: Error): TextPair | undefined {
  const { msg } = error as { msg?: Partial<TextPair> };
  return typeof msg?.zh === 'string' && typeof msg.en === 'string' ? (msg as TextPair) : undefined;
}
