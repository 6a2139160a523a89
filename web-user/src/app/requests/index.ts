// What requests to the user are made of: those of agents, and those of this computer.

export { answerByKeys } from './answerByKeys.ts';
export { AnswerButton } from './AnswerButton.tsx';
export { focusFirstButton } from './focusFirstButton.ts';
export { FoldedRequests } from './FoldedRequests.tsx';
export { HiddenRequest } from './HiddenRequest.tsx';
export {
  firstRequest,
  followRequests,
  isInHand,
  showRequest,
  type FrontRequest,
} from './frontRequest.ts';
export { CardError, CommandText, QuestionText } from './parts.tsx';
export { RequestHead } from './RequestHead.tsx';
export { RequestNote } from './RequestNote.tsx';
export { isRequestInView, RequestWords, WholeRequest } from './RequestWords.tsx';
export { requestTexts } from './requestTexts.ts';
export { useFocusKeeper } from './useFocusKeeper.ts';
