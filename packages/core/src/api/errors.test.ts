import { describe, expect, it } from 'vitest';
import { HttpAbortError } from '../runtime.ts';
import {
  ApiError,
  errorCodeMetaOf,
  errorText,
  failureToError,
  isApiErrorCode,
  MODEL_CHOICE_UNAVAILABLE_MSG,
  modelChoiceUnavailableDetails,
  NetworkError,
  socketErrorToApiError,
  toApiError,
} from './errors.ts';

const modelChoice = (harness?: string) => ({
  code: 'INVALID_ARGUMENT',
  details: { reason: 'model_choice_unavailable', harness },
});

describe('toApiError', () => {
  it.each([
    { status: 404, code: 'NOT_FOUND', en: 'This item doesn’t exist or was deleted' },
    { status: 429, code: 'RATE_LIMITED', en: 'Too many requests. Please try again later' },
    { status: 409, code: 'CONFLICT', en: 'Request failed (409). Try again shortly' },
    { status: 402, code: 'ENTITLEMENT_REQUIRED', en: 'Request failed (402). Try again shortly' },
    { status: 418, code: 'INTERNAL', en: 'Request failed (418). Try again shortly' },
    {
      status: 501,
      code: 'NOT_IMPLEMENTED',
      en: 'The service is temporarily unavailable. Try again shortly.',
    },
    {
      status: 504,
      code: 'UPSTREAM_UNAVAILABLE',
      en: 'The service is temporarily unavailable. Try again shortly.',
    },
  ])('a bare $status is $code with a text of our own', ({ status, code, en }) => {
    const error = toApiError(status, '<html>');
    expect(error).toMatchObject({ code, status, body: undefined });
    expect(errorText(error, 'en')).toBe(en);
  });

  it('shows the service’s own message as it came, in every language', () => {
    const body = { code: 'CONFLICT', message: 'Turn is running', request_id: 'r1' };
    const error = toApiError(500, body, 7);
    expect(error).toMatchObject({ code: 'CONFLICT', status: 500, body, retryAfter: 7 });
    expect([errorText(error), errorText(error, 'en')]).toEqual([body.message, body.message]);
  });

  it('drops a body whose code is unknown, inherited names included', () => {
    expect(toApiError(403, { code: 'constructor', message: 'x' })).toMatchObject({
      code: 'FORBIDDEN',
      body: undefined,
      message: '没有权限执行这个操作',
    });
    expect(errorCodeMetaOf('toString')).toBeUndefined();
  });

  it('names the agent whose model was refused', () => {
    const error = toApiError(400, modelChoice('codex'));
    expect(error.msg).toBe(MODEL_CHOICE_UNAVAILABLE_MSG);
    expect(modelChoiceUnavailableDetails(error)).toEqual({ harness: 'codex' });
    expect(modelChoiceUnavailableDetails(modelChoice(''))).toEqual({});
    expect(modelChoiceUnavailableDetails(toApiError(400, { code: 'INVALID_ARGUMENT' }))).toBeNull();
  });
});

describe('socketErrorToApiError', () => {
  it('keeps an unknown code and says something in both languages', () => {
    const error = socketErrorToApiError({ code: 'PERMISSION_DENIED' });
    expect(error).toMatchObject({ status: 0, body: { code: 'PERMISSION_DENIED' } });
    expect(errorText(error, 'en')).toBe('Something went wrong');
  });

  it('takes the hint of a known code without a message', () => {
    const error = socketErrorToApiError({ code: 'STALE_EPOCH' });
    expect(error).toMatchObject({ status: 409, msg: undefined });
    expect(error.message).toBe('会话已在其他地方更新，请刷新后重试');
  });
});

describe('errorText', () => {
  it.each([
    [new HttpAbortError(), 'Request canceled'],
    [new NetworkError('own words'), 'own words'],
    [new NetworkError(), 'Network connection failed. Check your network and try again'],
    [{ code: 'FORBIDDEN' }, '没有权限执行此操作'],
    ['thrown text', 'thrown text'],
  ])('%s', (error, text) => {
    expect(errorText(error, 'en')).toBe(text);
  });
});

it('tells a failed transfer with an answer from one without', () => {
  const conflict = failureToError({ httpStatus: 409, body: { code: 'CONFLICT' } });
  expect(conflict).toBeInstanceOf(ApiError);
  expect(isApiErrorCode(conflict, 'CONFLICT')).toBe(true);
  expect(failureToError({ httpStatus: 0 })).toBeInstanceOf(NetworkError);
  expect(isApiErrorCode(new NetworkError(), 'CONFLICT')).toBe(false);
});
