import { memo, useMemo } from 'react'
import { clipPropertyLabel, type EasingName, isInClip, type TimelineTrack } from '@/common/project'
import { cx, Icon } from '@/ui/shell/kit'
import { HEADER_WIDTH, type ViewWindow } from '../geometry'
import { useStage } from '../stage'
import { trackLook } from '../track/trackLook'

interface SummaryMark {
  key: string
  clipId: string
  clipTitle: string
  properties: string[]
  easing: EasingName
  time: number
  clipTime: number
  keyframeId: string | undefined
  color: string
}

function summaryMarks(tracks: readonly TimelineTrack[]): SummaryMark[] {
  const marks = new Map<string, SummaryMark>()
  for (const track of tracks) {
    for (const clip of track.clips) {
      for (const [property, list] of Object.entries(clip.keyframes ?? {})) {
        if (!Array.isArray(list)) continue
        for (const { id, time, easing = 'linear' } of list.filter((keyframe) => isInClip(clip, keyframe))) {
          const key = `${clip.id}@${time.toFixed(4)}`
          const known = marks.get(key)
          if (known) {
            known.properties.push(property)
            if (easing !== 'linear') known.easing = easing
            continue
          }
          marks.set(key, {
            key,
            clipId: clip.id,
            clipTitle: clip.title || 'Clip',
            properties: [property],
            easing,
            time: clip.start + time,
            clipTime: time,
            keyframeId: id,
            color: trackLook(track).color,
          })
        }
      }
    }
  }
  return [...marks.values()].sort((a, b) => a.time - b.time)
}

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
  const marks = useMemo(() => summaryMarks(tracks), [tracks])
  if (!marks.length) return null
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
        {marks
          .filter(({ time }) => time * pxPerSec >= view.left && time * pxPerSec <= view.right)
          .map((mark) => {
            const names = mark.properties.map(clipPropertyLabel).join(', ')
            const title = `${mark.clipTitle} — ${names} @ ${mark.time.toFixed(2)}s`
            return (
              <button
                key={mark.key}
                type="button"
                title={title}
                aria-label={title}
                onClick={() => {
                  editor.playhead.seek(mark.time)
                  editor.dispatch({ type: 'SELECT_CLIP', payload: mark.clipId })
                  editor.dispatch({
                    type: 'SELECT_KEYFRAME',
                    payload: {
                      clipId: mark.clipId,
                      property: mark.properties[0],
                      keyframeId: mark.keyframeId,
                      time: mark.clipTime,
                    },
                  })
                }}
                style={{ left: mark.time * pxPerSec, '--mark': mark.color } as React.CSSProperties}
                className="absolute top-1/2 flex size-3.5 -translate-1/2 items-center justify-center"
              >
                <span className={cx('size-2.5 rotate-45', GLYPHS[mark.easing] ?? GLYPHS['ease-in-out'])} />
              </button>
            )
          })}
      </div>
    </div>
  )
}

export const KeyframeSummaryLane = memo(Lane)
