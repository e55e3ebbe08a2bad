import { CheckRow } from '@/ui/editor/kit'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { useClip } from '../panel/ClipContext'

/** Lets the clip's time be drawn freely, in the graph editor; switched off, what was drawn is kept. */
export function TimeRemapRow() {
  const { clip } = useClip()
  const dispatch = useDispatch()
  const isDrawable = useEditorSelector((state) => state.showGraphEditor === true)
  const toggle = (enabled: boolean) => {
    const drawn = clip.timeRemap?.keyframes ?? []
    const plain = [0, clip.duration].map((time) => ({ time, value: time, easing: 'linear' as const }))
    const keyframes = drawn.length > 1 ? drawn : plain
    dispatch({ type: 'SET_TIME_REMAP', payload: { clipId: clip.id, enabled, keyframes } })
    if (enabled && !isDrawable) dispatch({ type: 'TOGGLE_GRAPH_EDITOR' })
  }
  return <CheckRow label="Time-Remap" checked={clip.timeRemap?.enabled === true} onChange={toggle} />
}
