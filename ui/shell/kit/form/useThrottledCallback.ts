import { useMemo, useRef } from 'react'

interface Throttled<Args extends unknown[]> {
  throttled: (...args: Args) => void
  cancel: () => void
}

/** Runs at once, then at most every `ms`; the newest arguments are never lost. */
export function throttle<Args extends unknown[]>(run: (...args: Args) => void, ms: number): Throttled<Args> {
  let lastRun = Date.now() - ms
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => clearTimeout(timer)
  const runNow = (args: Args) => {
    lastRun = Date.now()
    run(...args)
  }
  return {
    throttled(...args) {
      cancel()
      const wait = lastRun + ms - Date.now()
      if (wait <= 0) runNow(args)
      else timer = setTimeout(runNow, wait, args)
    },
    cancel,
  }
}

export function useThrottledCallback<Args extends unknown[]>(callback: (...args: Args) => void, ms: number) {
  const latest = useRef(callback)
  latest.current = callback
  return useMemo(() => throttle((...args: Args) => latest.current(...args), ms), [ms])
}
