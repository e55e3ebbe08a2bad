/*
 * Turns a running time into a label and redraws a component while it passes.
 */
import { useEffect, useState } from 'react'
import { formatDurationLabel } from '@/common/project'

/**
 * Negative, NaN or infinite input gives an empty label; 90000 is formatted as 90 seconds.
 */
export const formatElapsed = (milliseconds: number): string =>
  milliseconds >= 0 && Number.isFinite(milliseconds) ? formatDurationLabel(milliseconds / 1000) : ''

/** Draws its component again every second while `on`. */
export function useSecondTicker(on: boolean): void {
  const [, tick] = useState(0)
  useEffect(() => {
    if (!on) return
    const timer = setInterval(() => tick((count) => count + 1), 1000)
    return () => clearInterval(timer)
  }, [on])
}
