import { useEffect, useState } from 'react'
import { listen } from './events'

/** Counts how often somebody has come back to the window: a program may have been started meanwhile. */
export function useReturns(): number {
  const [returns, setReturns] = useState(0)
  useEffect(() => listen(window, { focus: () => setReturns((count) => count + 1) }), [])
  return returns
}
