import { clipById } from '@/common/editing/effects'
import { endTracking, trackWith } from '@/ui/editor/commands'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { IconButton, Spinner } from '@/ui/shell/kit'

/** Starts the tool that lets the clip follow a point of the film, and shows how far it has come. */
export function TrackingSection() {
  const editor = useEditor()
  const clip = useEditorSelector((state) => clipById(state, state.selectedClipId))
  const isActive = useEditorSelector(
    ({ toolMode, trackTargetClipId, trackPhase = 'idle' }) =>
      toolMode === 'track' && trackTargetClipId === clip?.id && trackPhase !== 'idle',
  )
  const progress = useEditorSelector(({ isTracking, trackPhase, trackingProgress = 0 }) =>
    isTracking || trackPhase === 'tracking' ? Math.round(trackingProgress) : null,
  )
  return (
    <FixedSection
      title="Bewegung verfolgen"
      icon="cursor"
      actions={
        isActive ? (
          <IconButton
            icon="stop"
            size="xs"
            danger
            active
            aria-label="Tracking stoppen"
            title={progress === null ? 'Tracking abbrechen' : `Tracking stoppen (${progress}%)`}
            onClick={() => endTracking(editor)}
          />
        ) : (
          <IconButton
            icon="my_location"
            size="xs"
            title="Tracking starten"
            disabled={!clip}
            onClick={() => clip && trackWith(editor, clip)}
          />
        )
      }
    >
      {isActive && (
        <p className="flex items-center gap-2 text-muted text-xs">
          {progress !== null && <Spinner size={12} />}
          {progress === null ? 'Punkt im Vorschaufenster setzen…' : `Verfolgt… ${progress}%`}
        </p>
      )}
    </FixedSection>
  )
}
