/** The route of a project's commits, with one of them open when it is named. */
export function commitsPath(projectId: string, sha = ''): string {
  return `/projects/${projectId}/commits${sha && `?c=${encodeURIComponent(sha)}`}`;
}
