import type { Connect, Plugin } from 'vite';

/**
 * Agents write links to previews as paths, and people paste them into the address bar. The interface
 * has its pages behind a `#`, so whatever serves it has to lead there.
 */
export const previewLinkPaths: Plugin = {
  name: 'preview-link-paths',
  configureServer: ({ middlewares }) => void middlewares.use(leadToPage),
  configurePreviewServer: ({ middlewares }) => void middlewares.use(leadToPage),
};

const leadToPage: Connect.NextHandleFunction = ({ url = '' }, response, next) => {
  if (/^\/p\/[\w-]+\/preview\/?(?:\?|$)/.test(url)) {
    response.writeHead(302, { location: `/#${url}` }).end();
  } else {
    next();
  }
};
