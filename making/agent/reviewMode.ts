export const AGENT_REVIEW_KEY = 'videoeditor_agent_review'

/** Whether people see changes as a plan first; they do unless they switched it off. */
export function readAgentReviewMode(storage: Pick<Storage, 'getItem'> | undefined = globalThis.localStorage) {
  try {
    return storage?.getItem(AGENT_REVIEW_KEY) !== 'false'
  } catch {
    return true
  }
}
