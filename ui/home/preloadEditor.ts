let preloaded = false

/** Has the editor's code ready before the first project opens. */
export function preloadEditor(): void {
  if (preloaded) return
  preloaded = true
  requestIdleCallback(
    () => {
      import('@/ui/editor/frame').catch(() => {
        preloaded = false
      })
    },
    { timeout: 3000 },
  )
}
