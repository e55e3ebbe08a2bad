import { memo } from 'react'
import { clipPropertyLabel, type EasingName, type TimelineClip, type TimelineTrack } from '@/common/project'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { keyframeMarks } from '../clip/KeyframeMarkers'
import { HEADER_WIDTH, type ViewWindow } from '../geometry'
import { useStage } from '../stage'
import { trackLook } from '../track/trackLook'

const GLYPHS: Record<EasingName, string> = {
  linear: 'border border-(--mark)',
  hold: 'rotate-0! bg-warning',
  bezier: 'bg-(--mark) ring-1 ring-accent',
  'ease-in': 'border border-(--mark) bg-linear-to-tr from-transparent from-50% to-(--mark) to-50%',
  'ease-out': 'border border-(--mark) bg-linear-to-bl from-transparent from-50% to-(--mark) to-50%',
  'ease-in-out': 'bg-(--mark) ring-1 ring-text/30 ring-inset',
}

interface Props {
  tracks: readonly TimelineTrack[]
  pxPerSec: number
  view: ViewWindow
}

function Lane({ tracks, pxPerSec, view }: Props) {
  const { editor } = useStage()
  const isKeyed = ({ keyframes }: TimelineClip) => Object.values(keyframes ?? {}).some((list) => list?.length)
  if (!tracks.some(({ clips }) => clips.some(isKeyed))) return null
  const marks = tracks.flatMap((track) =>
    track.clips.flatMap((clip) => {
      const left = clip.start * pxPerSec
      const part = { pxPerSec, fromPx: view.left - left, toPx: view.right - left }
      return keyframeMarks(clip, part).map((mark) => ({ ...mark, clip, color: trackLook(track).color }))
    }),
  )
  return (
    <div className="flex h-7 border-t border-line bg-surface-1">
      <div
        style={{ width: HEADER_WIDTH }}
        className="sticky left-0 z-10 flex shrink-0 items-center gap-1.5 border-r border-line bg-surface-1 px-3 text-[11px] text-muted"
      >
        <Icon name="diamond" size={11} />
        Keyframes
      </div>
      <div className="relative flex-1">
        {marks.map(({ clip, properties, easing, keyframeId, time, color }) => {
          const moment = clip.start + time
          const names = properties.map(clipPropertyLabel).join(', ')
          const title = `${clip.title || 'Clip'} — ${names} @ ${moment.toFixed(2)}s`
          return (
            <PlainButton
              key={`${clip.id}@${time}`}
              label={title}
              onClick={() => {
                editor.playhead.pause()
                editor.playhead.seek(moment)
                editor.dispatch({ type: 'SELECT_CLIP', payload: clip.id })
                const payload = { clipId: clip.id, property: properties[0], keyframeId, time }
                editor.dispatch({ type: 'SELECT_KEYFRAME', payload })
              }}
              style={{ left: moment * pxPerSec, '--mark': color } as React.CSSProperties}
              className="absolute inset-y-0 my-auto -ml-1.75 flex size-3.5 items-center justify-center"
            >
              <span className={cx('size-2.5 rotate-45', GLYPHS[easing] ?? GLYPHS['ease-in-out'])} />
            </PlainButton>
          )
        })}
      </div>
    </div>
  )
}

export const KeyframeSummaryLane = memo(Lane)
