// When a sign-in fails, the service leads back to the page and names the reason in the query.

const LOGIN_ERROR = 'login_error';

export function readLoginError(): string | null {
  return new URLSearchParams(window.location.search).get(LOGIN_ERROR);
}

/** Takes the reason out of the address, so that it doesn't show again after a reload. */
export function stripLoginError(): void {
  const url = new URL(window.location.href);
  if (!url.searchParams.has(LOGIN_ERROR)) return;
  url.searchParams.delete(LOGIN_ERROR);
  url.pathname = url.pathname.replace(/\/login\/?$/, '/');
  window.history.replaceState(window.history.state, '', url);
}
