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
