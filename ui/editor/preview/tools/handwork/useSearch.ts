import { useEffect, useRef, useState } from 'react'
import { globalToast } from '@/ui/shell/toast'
import type { Held } from './HandTool'

interface Watching {
  signal: AbortSignal
  onProgress(percent: number): void
}

/** Work that goes through a film: it ends with its tool, which stays with its clip until then. */
export function useSearch({ hold }: Held) {
  const running = useRef<AbortController | null>(null)
  /** Percent; null while nothing runs. */
  const [progress, setProgress] = useState<number | null>(null)
  const stop = useRef(() => {})
  stop.current = () => {
    running.current?.abort()
    hold(false)
  }
  useEffect(() => () => stop.current(), [])
  /** Takes the place of what runs. */
  const begin = () => {
    running.current?.abort()
    running.current = new AbortController()
    return running.current.signal
  }
  /** Tells of a failure, and answers whether the work can be tried again. */
  async function run(name: string, failure: string, work: (watching: Watching) => Promise<void>) {
    const signal = begin()
    setProgress(0)
    hold(true)
    try {
      await work({ signal, onProgress: setProgress })
    } catch (error) {
      if (signal.aborted) return false
      console.error(`[${name}] Failed:`, error)
      globalToast.error(`${failure}: ${(error as Error).message}`)
      setProgress(null)
      hold(false)
      return true
    }
    return false
  }
  return { progress, begin, run, stop: () => stop.current() }
}
