import type { MouseEvent } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { renderClipEffects } from '@/ui/render/effects'
import { effectsBefore } from '../layers/clipEffects'
import { colourAt } from './hslPicker'
import { usePreviewScope } from './previewScope'

/** Takes the next click as the colour that the selected clip's grade shall find. */
export function HslPickerSurface({ scale }: { scale: number }) {
  const isPicking = useEditorSelector((state) => state.hslQualifierPicking)
  const clipId = useEditorSelector((state) => state.selectedClipId)
  const { elements } = usePreviewScope()
  const { dispatch, getState } = useEditor()
  /** The key looks for colours as they are when its effect is drawn. */
  const grade = (pixel: OffscreenCanvas) => {
    const { tracks, lutTables } = getState()
    const clip = tracks.flatMap(({ clips }) => clips).find(({ id }) => id === clipId) as ActiveClip
    const moment = { time: 0, currentTime: 0, clipSourceTime: 0, clipDuration: 0, fps: 30, scale: 1 }
    return renderClipEffects(pixel, effectsBefore('hslSecondary', clip), { ...moment, lutTables }).picture
  }
  if (!isPicking || !clipId) return null
  const pick = (event: MouseEvent) => {
    event.stopPropagation()
    const box = event.currentTarget.getBoundingClientRect()
    try {
      const colour = colourAt(
        elements.pictures.get(clipId),
        (event.clientX - box.left) / scale,
        (event.clientY - box.top) / scale,
        grade,
      )
      if (colour) dispatch({ type: 'SAMPLE_HSL_QUALIFIER_COLOR', payload: { clipId, ...colour } })
    } catch (error) {
      console.warn('HSL qualifier sampling failed:', error)
    }
  }
  return (
    <button
      type="button"
      aria-label="Farbe im Bild aufnehmen"
      className="absolute inset-0 z-[99990] cursor-crosshair"
      onClick={pick}
    />
  )
}
