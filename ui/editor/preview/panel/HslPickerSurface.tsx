import type { MouseEvent } from 'react'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { colourAt } from './hslPicker'
import { usePreviewScope } from './previewScope'

/** Takes the next click as the colour that the selected clip's grade shall find. */
export function HslPickerSurface({ scale }: { scale: number }) {
  const isPicking = useEditorSelector((state) => state.hslQualifierPicking)
  const clipId = useEditorSelector((state) => state.selectedClipId)
  const { elements } = usePreviewScope()
  const dispatch = useDispatch()
  if (!isPicking || !clipId) return null
  const pick = (event: MouseEvent) => {
    event.stopPropagation()
    const box = event.currentTarget.getBoundingClientRect()
    try {
      const colour = colourAt(
        elements.pictures.get(clipId),
        (event.clientX - box.left) / scale,
        (event.clientY - box.top) / scale,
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
