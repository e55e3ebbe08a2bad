import type { MouseEvent } from 'react'
import { mayFail } from '@/common/basics'
import { clipById, takesGrade } from '@/common/editing/effects'
import { meantWith } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { renderClipEffects } from '@/ui/render/effects'
import { PlainButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { effectsBefore } from '../layers/clipEffects'
import { useEscape } from '../tools/useToolKeys'
import { colourMoment } from './colourMoment'
import { colourAt, colourSeenAt, type Hsl, planPicked } from './hslPicker'
import { usePreviewScope } from './previewScope'

/** Takes the next click as the colour that the selected clip's grade shall find. */
export function HslPickerSurface({ scale }: { scale: number }) {
  const isPicking = useEditorSelector((state) => state.hslQualifierPicking)
  const clipId = useEditorSelector((state) => state.selectedClipId)
  const { elements } = usePreviewScope()
  const { apply, dispatch, getState, playhead } = useEditor()
  /** The key looks for colours as they are when its effect is drawn. */
  const grade = (pixel: OffscreenCanvas) => {
    const { lutTables } = getState()
    const { clip, frame } = colourMoment(clipById(getState(), clipId)!, playhead.getTime())
    return renderClipEffects(pixel, effectsBefore('hslSecondary', clip), { ...frame, lutTables }).picture
  }
  const end = () => dispatch({ type: 'SET_HSL_QUALIFIER_PICKING', payload: false })
  useEscape(end, isPicking === true)
  if (!isPicking || !clipId) return null
  const take = (colour: Hsl) => {
    const clip = clipById(getState(), clipId)
    if (!clip) return
    end()
    const now = { time: playhead.getTime(), fps: getState().fps }
    // The sliders beside it mean all of them, too.
    apply(planPicked(meantWith(getState(), clip, takesGrade), colour, now), { label: 'Farbe aufnehmen' })
  }
  const pick = async (event: MouseEvent) => {
    event.stopPropagation()
    const box = event.currentTarget.getBoundingClientRect()
    const [x, y] = [event.clientX - box.left, event.clientY - box.top]
    const own = elements.pictures.get(clipId)
    // Compositions, graphics, shapes and colour areas have no picture of their own: what is seen there counts.
    const colour = await mayFail('HSL qualifier sampling failed:', () =>
      own ? colourAt(own, x / scale, y / scale, grade) : colourSeenAt(x / box.width, y / box.height),
    )
    if (colour) take(colour)
    else if (!own) globalToast.error('Die Farbe konnte nicht aufgenommen werden. Versuche es noch einmal.')
  }
  return (
    <PlainButton
      aria-label="Farbe im Bild aufnehmen"
      className="absolute inset-0 z-[99990] cursor-crosshair"
      onClick={(event) => void pick(event)}
    />
  )
}
