export * from './previewLinkFeature.tsx';
export { isPreviewLink, setPreviewLinkHost } from './previewLink.ts';
export { PreviewLinkCards } from './PreviewLinkCards.tsx';
export {
  PreviewOpenProvider,
  useLocalAddressClick,
  usePreviewLinkClick,
  type PreviewOpener,
} from './previewOpener.ts';
