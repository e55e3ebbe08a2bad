import { memo } from 'react'
import { clipById } from '@/common/editing/effects'
import { uncutId } from '@/common/project'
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
  // Cut while somebody writes or drags here, it is still the one in hand.
  if (clip) return <ClipView key={uncutId(clip.id)} clip={clip} {...place} />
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
