/** A failure's own words, for logs. What the user reads comes from `errorText`. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
