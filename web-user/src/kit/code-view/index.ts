export { decodeBase64Text } from './decodeBase64Text.ts';
export {
  codeLanguageOf,
  fileIconName,
  filePreviewKind,
  type FilePreviewKind,
} from './fileKinds.ts';
export { withoutLongLines } from './lines.ts';
export { PatchLines, type PatchLine } from './PatchLines.tsx';
export { SourceLines } from './SourceLines.tsx';
