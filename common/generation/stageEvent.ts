/** A notice of a long local job, for the line that tells the user what is going on. */
export interface StageEvent {
  /** "queue" while it waits; other stages have words of their own. */
  stage: string
  status?: 'running' | 'done' | 'error'
  summary: string
  /** From 0 to 1, where it is known. */
  progress?: number
}
