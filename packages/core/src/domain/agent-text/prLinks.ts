const PR_LINK = /https:\/\/github\.com\/[A-Za-z0-9_.-]+\/[A-Za-z0-9_.-]+\/pull\/[0-9]+/g;

/** The distinct pull-request links of a text, in the order in which they first appear. */
export function extractPrLinks(text: string): string[] {
  return [...new Set(text.match(PR_LINK))];
}
