// Failures that the user sees in place: one catalog words them, and each page stacks its own.

export { classifyError, ERROR_KINDS, type NoticeClass } from './errorCatalog.ts';
export { noticeFromError, type ErrorNotice } from './errorNotice.ts';
export { pluralWord as plural } from '#kit/text/brand.ts';
export { NoticeProvider, usePushNotice, type PushNotice } from './NoticeProvider.tsx';
export { NoticeRegion } from './NoticeRegion.tsx';
export type { NoticeHandlers } from './noticeStack.ts';
export { NOTICE_TEXTS } from './noticeTexts.ts';
export { useErrorNotice, type ErrorNoticeOptions } from './useErrorNotice.ts';
