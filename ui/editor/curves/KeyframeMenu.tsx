/*
 * Opens a context menu for one keyframe. An easing goes to the keyframes that keyframesWith makes
 * of the clicked one and the selection, while roving takes the whole property. The edits go
 * straight to the editor state.
 */
import type { EasingName, TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { ContextMenu, tickItem } from '@/ui/shell/kit'
import { rove, setEasing } from './edits'
import { curvesOf, type KeyframeRef, keyframesWith } from './graph/curves'

/**
 * 'hold' is left out because the toggle above the divider sets it.
 */
const EASINGS: readonly EasingName[] = ['linear', 'ease-in', 'ease-out', 'ease-in-out', 'bezier']

/**
 * Only the first hyphen is replaced, so 'ease-in-out' becomes 'Ease in-out'.
 */
const labelOf = (easing: string) => (easing[0]!.toUpperCase() + easing.slice(1)).replace('-', ' ')

interface KeyframeMenuProps {
  clip: TimelineClip
  at: KeyframeRef & { x: number; y: number }
  selected: readonly KeyframeRef[]
  onClose: () => void
}

export function KeyframeMenu({ clip, at, selected, onClose }: KeyframeMenuProps) {
  const { apply } = useEditor()
  const { property, index } = at
  const list = curvesOf(clip)[property]
  const keyframe = list?.[index]
  // The list can change so that this index is gone.
  if (!keyframe) return null
  const now = keyframe.easing ?? 'linear'
  const set = (easing: EasingName) => () =>
    apply(setEasing(clip.id, keyframesWith(at, selected), easing), { label: 'Keyframe-Easing' })
  // Roving keeps the first and last time, so the ends don't offer it.
  const isInner = index > 0 && index < list.length - 1
  return (
    <ContextMenu
      at={at}
      onClose={onClose}
      width={180}
      entries={[
        tickItem('Toggle Hold', now === 'hold', set(now === 'hold' ? 'linear' : 'hold')),
        isInner && { label: 'Rove Across Time', hint: '⟷', onSelect: () => apply(rove(clip, property)) },
        'divider',
        ...EASINGS.map((easing) => tickItem(labelOf(easing), now === easing, set(easing))),
      ]}
    />
  )
}
