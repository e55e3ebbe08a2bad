import { memo } from 'react'
import { actionWith } from '@/common/editing'
import {
  type AudioCrossfade,
  findClip,
  holdsSounds,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { alone, cx, useContextMenu } from '@/ui/shell/kit'
import { pressClip } from '../clipPress'
import { followPointer } from '../pointerDrag'
import { clipElement, useStage } from '../stage'
import { EditTransaction } from '../transaction'
import { CROSSFADE_LABELS, CROSSFADE_PRESETS, crossfadePaths } from './crossfadeCurves'

const DEFAULT_DURATION = 0.5
const SHORTEST = 0.05
const MIN_WIDTH = 2
const WIDTH_OF_EDGES = 24

interface Props {
  track: TimelineTrack
  tracks: readonly TimelineTrack[]
  pxPerSec: number
}

/** The clips whose sounds are seen on a track: those of pictures on the main sound track, where there is one. */
function clipsHeardOn(track: TimelineTrack, tracks: readonly TimelineTrack[]): readonly TimelineClip[] {
  if (track.isMainAudioTrack)
    return tracks.filter((other) => !holdsSounds(other)).flatMap(({ clips }) => clips)
  return holdsSounds(track) || !tracks.some(({ isMainAudioTrack }) => isMainAudioTrack) ? track.clips : []
}

function Regions({ track, tracks, pxPerSec }: Props) {
  const isOfPictures = track.isMainAudioTrack === true
  return clipsHeardOn(track, tracks).flatMap((clip) => {
    const fade = clip.crossfadeIn
    const linked = findClip(tracks, fade?.linkedClipId)?.clip
    if (!fade || !linked || (fade.duration || DEFAULT_DURATION) * pxPerSec < MIN_WIDTH) return []
    return [<Region key={clip.id} {...{ clip, linked, fade, pxPerSec, isOfPictures }} />]
  })
}

export const CrossfadeRegions = memo(Regions)

interface RegionProps {
  clip: TimelineClip
  linked: TimelineClip
  fade: AudioCrossfade
  pxPerSec: number
  /** On the main sound track, which shows what is heard of the pictures and takes no hold of them. */
  isOfPictures: boolean
}

const Region = memo(function Region({ clip, linked, fade, pxPerSec, isOfPictures }: RegionProps) {
  const stage = useStage()
  const { editor } = stage
  const longest = Math.min(clip.duration, linked.duration)
  const duration = Math.min(longest, fade.duration || DEFAULT_DURATION)
  const paths = crossfadePaths(fade.type)

  const change = (wanted: Partial<AudioCrossfade>) => {
    const changes = { ...wanted, beyondCut: true }
    const out = linked.crossfadeOut ?? { duration, type: fade.type, linkedClipId: clip.id }
    editor.apply([
      actionWith('UPDATE_AUDIO_CROSSFADE', { clipId: clip.id, crossfadeIn: { ...fade, ...changes } }),
      actionWith('UPDATE_AUDIO_CROSSFADE', { clipId: linked.id, crossfadeOut: { ...out, ...changes } }),
    ])
  }
  const remove = () =>
    editor.dispatch({ type: 'REMOVE_AUDIO_CROSSFADE', payload: { clipId: clip.id, linkedClipId: linked.id } })

  const { open, menu } = useContextMenu(
    () => [
      { heading: 'Blenden-Preset' },
      ...CROSSFADE_PRESETS.map((preset) => ({
        label: `${preset.name} (${preset.defaultDuration}s)`,
        active: preset.type === fade.type,
        leading: (
          <svg aria-hidden="true" viewBox="0 0 40 20" className="h-3 w-6 fill-none stroke-current stroke-2">
            <path d={preset.curvePath} />
          </svg>
        ),
        onSelect: () => change({ type: preset.type, duration: preset.defaultDuration }),
      })),
      'divider',
      { label: 'Blende entfernen', icon: 'delete', danger: true, onSelect: remove },
    ],
    { label: 'Blenden-Preset' },
  )

  const startResize = (direction: 1 | -1) => (event: React.PointerEvent) => {
    event.stopPropagation()
    const edits = new EditTransaction(editor)
    const from = stage.timeAt(event.clientX)
    followPointer(event, {
      edits,
      move({ clientX }) {
        const travel = (stage.timeAt(clientX) - from) * direction
        // It lies around the cut: both edges move.
        const wanted = Math.min(longest, Math.max(SHORTEST, duration + 2 * travel))
        edits.begin()
        change({ duration: Math.round(wanted * 100) / 100 })
      },
    })
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a part of the clips below, which are what keys choose
    <div
      title="Kanten ziehen zum Ändern. Doppelklick entfernt. Rechtsklick für Presets."
      style={{
        left: (clip.start - (fade.beyondCut ? duration / 2 : 0)) * pxPerSec,
        width: duration * pxPerSec,
      }}
      onPointerDown={(event) => {
        // It lies over the clips, which stay what is taken hold of.
        event.stopPropagation()
        const cut = clipElement(stage, clip)?.getBoundingClientRect().left ?? 0
        const pressed = event.clientX < cut ? linked : clip
        if (isOfPictures) stage.operations.onSoundSelect(pressed.id, event)
        else pressClip(stage, event.nativeEvent, clipElement(stage, pressed))
      }}
      onDoubleClick={alone(remove)}
      onContextMenu={alone((event) => open(event))}
      className={cx('absolute inset-y-1 rounded-sm bg-text/5', isOfPictures ? 'z-[11]' : 'z-[3]')}
    >
      <svg
        aria-hidden="true"
        viewBox="0 0 100 100"
        preserveAspectRatio="none"
        className="size-full fill-none"
      >
        <path d={paths.out} vectorEffect="non-scaling-stroke" className="stroke-error/70 stroke-2" />
        <path d={paths.in} vectorEffect="non-scaling-stroke" className="stroke-success/70 stroke-2" />
      </svg>
      <span className="pointer-events-none absolute inset-x-0 bottom-0 text-center text-[9px] text-text/70">
        {CROSSFADE_LABELS[fade.type] ?? CROSSFADE_LABELS.constantGain}
      </span>
      {/* Edges this close would cover the cut, which is dragged there. */}
      {duration * pxPerSec > WIDTH_OF_EDGES && (
        <>
          {/* One that dragging made begins at the cut, where the clip is trimmed at the lower half. */}
          <span
            className="absolute top-0 left-0 h-1/2 w-1.5 cursor-ew-resize"
            onPointerDown={startResize(-1)}
          />
          <span
            className="absolute inset-y-0 right-0 w-1.5 cursor-ew-resize"
            onPointerDown={startResize(1)}
          />
        </>
      )}
      {menu}
    </div>
  )
})
