/** How a chat links to a running site of a project. Clients open it in their preview. */
export function previewLink(projectId: string, port: number, title?: string): string {
  const query = new URLSearchParams({ port: String(port), ...(title && { title }) });
  return `/p/${projectId}/preview?${query}`;
}
