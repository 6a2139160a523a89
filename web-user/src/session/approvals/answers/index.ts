// The one way by which the user's answers reach the service, and what becomes of them.

export { getApprovalAnswerer, type ApprovalChoice } from './approvalAnswerer.ts';
export { answerFailureText } from './answerTexts.ts';
