import { useLayoutEffect, useState } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { useStoreSelector } from '@/ui/shell/store'
import { usePreviewScope } from '../panel/previewScope'
import { type DrawnBox, drawnBoxOf } from './boxes'

const describe = (box: DrawnBox | null) => JSON.stringify(box)

export function useDrawnBox(clip: ActiveClip | undefined): DrawnBox | null {
  const { elements, mediaErrors } = usePreviewScope()
  // What can't be loaded is drawn smaller, and may come back by itself.
  useStoreSelector(mediaErrors, (all) => clip && all.has(clip.layerKey))
  const [box, setBox] = useState<DrawnBox | null>(null)
  useLayoutEffect(() => {
    const next = clip ? drawnBoxOf(clip, elements) : null
    setBox((old) => (describe(old) === describe(next) ? old : next))
  })
  return box
}
