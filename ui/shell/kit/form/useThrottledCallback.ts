import { useRef, useState } from 'react'

/** Runs at once, then at most every `ms`; the newest arguments are never lost. */
export function throttle<Args extends unknown[]>(run: (...args: Args) => void, ms: number) {
  let lastRun = Date.now() - ms
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => clearTimeout(timer)
  const runNow = (args: Args) => {
    lastRun = Date.now()
    run(...args)
  }
  return {
    throttled(...args: Args) {
      cancel()
      const wait = lastRun + ms - Date.now()
      if (wait <= 0) runNow(args)
      else timer = setTimeout(runNow, wait, args)
    },
    cancel,
  }
}

/** The latest callback, throttled for as long as its screen lasts. */
export function useThrottledCallback<Args extends unknown[]>(callback: (...args: Args) => void, ms: number) {
  const latest = useRef(callback)
  latest.current = callback
  return useState(() => throttle((...args: Args) => latest.current(...args), ms))[0]
}
