/**
 * Runs work when the page may go, so that nothing that waits to be written is lost with it. Only "beforeunload" also
 * comes when the whole application ends, and a page may stay after it: the work must bear being done twice.
 */
export function beforePageEnds(work: () => void): () => void {
  const events = ['beforeunload', 'pagehide']
  for (const event of events) globalThis.addEventListener?.(event, work)
  return () => {
    for (const event of events) globalThis.removeEventListener?.(event, work)
  }
}
