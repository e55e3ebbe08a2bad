import { useLayoutEffect, useState } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { usePreviewScope } from '../panel/previewScope'
import { type DrawnBox, drawnBoxOf } from './boxes'

const describe = (box: DrawnBox | null) => box && `${box.width} ${box.height} ${box.matrix}`

/** Where a clip is drawn, as soon as it is. */
export function useDrawnBox(clip: ActiveClip | undefined): DrawnBox | null {
  const { elements } = usePreviewScope()
  const [box, setBox] = useState<DrawnBox | null>(null)
  useLayoutEffect(() => {
    const next = clip ? drawnBoxOf(clip, elements) : null
    setBox((old) => (describe(old) === describe(next) ? old : next))
  })
  return box
}
