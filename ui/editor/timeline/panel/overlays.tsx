import { type ComponentType, useCallback, useEffect } from 'react'
import { piecesOf, withoutHeld } from '@/common/editing'
import { selectedClipIdsOf, type TimelineClip, type TimelineTrack } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { formatPrompt } from '@/ui/editor/media'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { ContextMenu, listen } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { clipMenuEntries } from '../clip/clipMenu'
import {
  NotesDialog,
  ProjectFormatDialog,
  ReplaceSourceDialog,
  TimeStretchDialog,
} from '../dialogs/ClipDialogs'
import { SequenceLayersDialog } from '../dialogs/LayerDialogs'
import { PreComposeSelection } from '../dialogs/PreComposeSelection'
import { sequenceActions } from '../dialogs/sequence'
import { WigglerDialog } from '../dialogs/WigglerDialog'
import { wiggleActions } from '../dialogs/wiggle'
import { findClip } from '../selection'
import { type Overlay, panelTracks, useStage } from '../stage'

const Swatch = ({ color }: { color: string | null }) => (
  <span
    style={{ background: color ?? 'var(--color-surface)' }}
    className="size-4 shrink-0 rounded-full ring-1 ring-text/20"
  />
)

interface OpenedProps {
  clip: TimelineClip
  track: TimelineTrack
  onClose(): void
}

function ClipMenu({ clip, track }: OpenedProps) {
  const stage = useStage()
  const overlay = stage.overlay.get()
  const at = overlay && 'x' in overlay ? overlay : { x: 0, y: 0 }
  const swatch = (color: string | null) => <Swatch color={color} />
  // The chosen entry may open a dialog, which must not be closed with the menu.
  const close = useCallback(() => {
    if (stage.overlay.get()?.kind === 'clipMenu') stage.overlay.set(null)
  }, [stage])
  useEffect(() => (stage.area ? listen(stage.area, { scroll: close }) : undefined), [stage, close])
  return (
    <ContextMenu
      at={at}
      label={clip.title}
      onClose={close}
      entries={clipMenuEntries({ stage, clip, track, swatch })}
    />
  )
}

const IN_SEQUENCE =
  'Diese Clips folgen einander schon. Auf der Hauptspur bekommen ihre Schnitte Überblendungen, wenn du eine Überlappung und das Häkchen darunter setzt.'

function SequenceLayers({ onClose }: OpenedProps) {
  const stage = useStage()
  const clipIds = useEditorSelector((state) => withoutHeld(state, selectedClipIdsOf(state)), shallowEqual)
  return (
    <SequenceLayersDialog
      clipCount={clipIds.length}
      onCancel={onClose}
      onConfirm={(settings) => {
        const { fps, linkedPairs } = stage.editor.getState()
        const actions = sequenceActions(stage.tracks(), clipIds, settings, fps || 30, linkedPairs)
        if (actions.length > 0) stage.editor.apply(actions, { label: 'Clips aneinanderreihen' })
        else globalToast.info(IN_SEQUENCE)
        onClose()
      }}
    />
  )
}

function Wiggler({ clip, onClose }: OpenedProps) {
  const { editor } = useStage()
  return (
    <WigglerDialog
      clip={clip}
      onCancel={onClose}
      onConfirm={(settings) => {
        editor.apply(wiggleActions(editor.getState(), clip, settings))
        onClose()
      }}
    />
  )
}

const COMPONENTS: Record<Overlay['kind'], ComponentType<OpenedProps>> = {
  clipMenu: ClipMenu,
  preCompose: PreComposeSelection,
  wiggler: Wiggler,
  sequenceLayers: SequenceLayers,
  timeStretch: TimeStretchDialog,
  replaceSource: ReplaceSourceDialog,
  notes: NotesDialog,
}

/** The open menu or dialog of a clip, or of its pieces since somebody else has cut it; it goes when they go. */
export function OpenOverlay() {
  const stage = useStage()
  const overlay = useStoreSelector(stage.overlay)
  const format = useStoreSelector(formatPrompt)
  const found = useEditorSelector((state) => {
    if (!overlay) return null
    const clipId = 'clipId' in overlay ? overlay.clipId : state.selectedClipId
    const tracks = panelTracks(state, stage.compositionId)
    return findClip(tracks, clipId && piecesOf(tracks, clipId)[0]?.id)
  }, shallowEqual)
  const isGone = overlay !== null && !found
  useEffect(() => {
    if (isGone) stage.overlay.set(null)
  }, [isGone, stage])

  const Opened = overlay && COMPONENTS[overlay.kind]
  return (
    <>
      {Opened && found && <Opened {...found} onClose={() => stage.overlay.set(null)} />}
      {format && !stage.secondary && (
        <ProjectFormatDialog format={format} onClose={() => formatPrompt.set(null)} />
      )}
    </>
  )
}
