/*
 * Picks what the inspector shows: the view of the selected clip, the align buttons when several
 * are selected and none leads, or a hint that nothing is chosen. A selected clip comes first, even
 * among many. The chosen page is held here, above the clip's view, and so outlives a change of its
 * key.
 */
import { memo, useRef } from 'react'
import { clipById } from '@/common/editing/effects'
import { areOfOneClip } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { EmptyState, PanelHeader } from '@/ui/shell/kit'
import { AlignView } from './AlignView'
import { AutoKeyframeButton } from './AutoKeyframeButton'
import { ClipView } from './ClipView'
import { useChosenPlace } from './clipPlace'

export const InspectorPanel = memo(function InspectorPanel() {
  const clip = useEditorSelector((state) => clipById(state, state.selectedClipId))
  const isMany = useEditorSelector((state) => state.selectedClipIds.length >= 2)
  const place = useChosenPlace(clip?.id)
  const hand = useRef({ id: '', key: '' })
  const { id, key } = hand.current
  // Cut while somebody writes or drags here, it is still the one in hand; its other pieces are clips of their own.
  if (clip && clip.id !== id) hand.current = { id: clip.id, key: areOfOneClip(clip.id, id) ? key : clip.id }
  // The key is read again, as the line above may have changed it. While it stays the same, React
  // keeps the view with its search text and open overlay; a new one starts afresh.
  if (clip) return <ClipView key={hand.current.key} clip={clip} {...place} />
  if (isMany) return <AlignView />
  return (
    <div>
      <PanelHeader title="Eigenschaften" actions={<AutoKeyframeButton />} />
      <EmptyState icon="sliders" message="Kein Clip ausgewählt">
        <p className="mt-1 text-xs">
          Wähle einen Clip in der Timeline aus, um seine Eigenschaften zu bearbeiten.
        </p>
      </EmptyState>
    </div>
  )
})
