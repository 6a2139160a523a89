/** What the page needs of the settings that the whole app is built with. */
interface PageSettings {
  primarySite: { apiBase: string };
  previewBaseDomain: string;
}

/** The bundler puts the record in its place. A build for development has none. */
declare const QD_BUILD: PageSettings | undefined;
const build = typeof QD_BUILD === 'undefined' ? undefined : QD_BUILD;

/** For a host that doesn't name its site. */
export const PRIMARY_API_BASE = build?.primarySite.apiBase ?? 'http://localhost:5173';
export const PREVIEW_BASE_DOMAIN = build?.previewBaseDomain ?? 'preview.localhost';
