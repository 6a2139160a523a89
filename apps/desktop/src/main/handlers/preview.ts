import type { PreviewHost } from '../preview/previewHost.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface PreviewHandlerOptions {
  preview: Pick<PreviewHost, 'show' | 'setBounds' | 'hide' | 'close' | 'capture'>;
}

export function previewHandlers({ preview }: PreviewHandlerOptions): HandlersOf<'preview'> {
  return {
    'preview:show': ({ tabId, url, bounds }) => preview.show(tabId, url, bounds),
    'preview:setBounds': ({ tabId, bounds }) => preview.setBounds(tabId, bounds),
    'preview:hide': ({ tabId }) => preview.hide(tabId),
    'preview:close': ({ tabId }) => preview.close(tabId),
    'preview:capture': ({ tabId }) => preview.capture(tabId),
  };
}
