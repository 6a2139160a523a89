/** The page of a repository, whose name is `owner/name`. */
export function githubUrl(fullName: string): string {
  return `https://github.com/${fullName.split('/').map(encodeURIComponent).join('/')}`;
}
