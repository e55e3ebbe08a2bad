/** What somebody fills in before it is sent, by its card and field. */
export const drafts = new Map<string, unknown>()
