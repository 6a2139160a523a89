// Failures that the user sees in place: one catalog words them, and each page stacks its own.

export { noticeFromError, type ErrorNotice } from './errorNotice.ts';
export { NoticeProvider, useOutdateNotices, usePushNotice } from './NoticeProvider.tsx';
export { NoticeRegion } from './NoticeRegion.tsx';
export { noticeTexts } from './noticeTexts.ts';
export { useErrorNotice } from './useErrorNotice.ts';
