import { useEffect } from 'react'
import { desktop } from '@/host/bridge'
import type { Size } from './sizes'

/** A choice that holds for so long is probably the one. */
const CHOSEN_AFTER_MS = 300

const prepare = (size: Size | null) =>
  void desktop()
    .exportAPI.prepareWysiwyg(size)
    .catch(() => {})

/** Starts the windows that draw a film while people still choose: that takes seconds. */
export function usePreparedWindows({ width, height }: Size, isChoosing: boolean) {
  useEffect(() => {
    if (!isChoosing) return
    const timer = setTimeout(() => prepare({ width, height }), CHOSEN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [width, height, isChoosing])
  useEffect(() => () => prepare(null), [])
}
