/** Answers whether the open project may be left. */
type LeaveCheck = () => Promise<boolean>

let check: LeaveCheck | null = null

/** Has the page ask before another screen takes the project's place; answers how to stop that. */
export function askBeforeLeaving(ask: LeaveCheck): () => void {
  check = ask
  return () => {
    if (check === ask) check = null
  }
}

export const mayLeave: LeaveCheck = async () => (check ? check() : true)
