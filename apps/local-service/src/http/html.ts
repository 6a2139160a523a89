/** A plain page for the browser windows that sign-in passes through. */
export function htmlPage(title: string, content: string, status = 200): Response {
  const html = `<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width">
  <title>${escapeHtml(title)}</title>
  <style>
    :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif; }
    body { display: grid; place-content: center; min-height: 90vh; gap: 1rem; text-align: center; }
    form { display: grid; gap: 0.75rem; }
    input, button { font: inherit; padding: 0.5rem 1.5rem; }
  </style>
  <h1>${escapeHtml(title)}</h1>
  ${content}
</html>`;
  return new Response(html, { status, headers: { 'content-type': 'text/html; charset=utf-8' } });
}

/** A page whose buttons act: no other site may lay it invisibly below its own. */
export function actionPage(title: string, content: string): Response {
  const page = htmlPage(title, content);
  page.headers.set('content-security-policy', "frame-ancestors 'none'");
  return page;
}

/** Lets a form ask for the same address again, but for the fields that it has itself. */
export function hiddenFields(query: URLSearchParams, own: readonly string[] = []): string {
  return [...query]
    .filter(([name]) => !own.includes(name))
    .map(
      ([name, value]) =>
        `<input type="hidden" name="${escapeHtml(name)}" value="${escapeHtml(value)}">`,
    )
    .join('');
}

export function escapeHtml(text: string): string {
  return text.replaceAll(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
