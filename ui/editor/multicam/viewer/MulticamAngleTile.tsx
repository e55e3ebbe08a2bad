import { type RefObject, useEffect, useRef } from 'react'
import { mediumOf, type TimelineClip } from '@/common/project'
import { pictureDelayOf } from '@/ui/editor/preview'
import { useEditorSelector, usePlayheadContext, usePlayheadStatus } from '@/ui/editor/state'
import { cx, listen, PlainButton } from '@/ui/shell/kit'
import { addressOf, angleTime, type MulticamAngle } from './angles'

/** Seconds that a camera's picture may be off before it is put right. */
const MULTICAM_SYNC_TOLERANCE_S = 0.05
/** Backwards or slower no video plays by itself: it is moved. */
const SLOWEST = 0.0625
/** While playing, a jump costs more than a short delay. */
const CHECKED_EVERY_MS = 250

function useAngleVideo(video: RefObject<HTMLVideoElement | null>, angle: MulticamAngle, delay: number) {
  const clock = usePlayheadContext()
  const rate = usePlayheadStatus(({ playing, playbackRate }) => (playing ? playbackRate : 0))
  useEffect(() => {
    const isPlaying = rate >= SLOWEST
    const follow = () => {
      const element = video.current
      if (!element) return
      const time = angleTime(angle, clock.getTime(), delay)
      element.style.visibility = time === null ? 'hidden' : 'visible'
      if (time === null || !isPlaying) element.pause()
      else if (element.paused) void element.play().catch(() => {})
      if (time === null) return
      const tolerance = isPlaying ? MULTICAM_SYNC_TOLERANCE_S : 0.001
      if (Math.abs(element.currentTime - time) > tolerance && !element.seeking) element.currentTime = time
    }
    if (video.current && isPlaying) video.current.playbackRate = rate
    follow()
    // A seek that ends while the playhead has gone on is followed by the next one.
    const stop = video.current && listen(video.current, { seeked: follow, loadedmetadata: follow })
    const unsubscribe = isPlaying ? undefined : clock.subscribeTime(follow)
    const timer = isPlaying ? setInterval(follow, CHECKED_EVERY_MS) : undefined
    return () => {
      stop?.()
      unsubscribe?.()
      clearInterval(timer)
    }
  }, [video, angle, clock, rate, delay])
}

interface MulticamAngleTileProps {
  angle: MulticamAngle
  /** The piece of it that lies at the playhead. */
  clip: TimelineClip
  /** From 1, as the key that chooses it. */
  number: number
  isActive: boolean
  /** In place of the film. */
  isHeard: boolean
  isRecording: boolean
  onChoose: () => void
}

export function MulticamAngleTile(props: MulticamAngleTileProps) {
  const { angle, clip, number, isActive, isHeard, isRecording, onChoose } = props
  const video = useRef<HTMLVideoElement>(null)
  const url = useEditorSelector((state) => addressOf(state, clip))
  const mediaItem = useEditorSelector(({ media }) => mediumOf(clip, media))
  useAngleVideo(video, angle, pictureDelayOf({ ...clip, mediaItem }, url))
  return (
    <PlainButton
      aria-pressed={isActive}
      title={isRecording ? `Auf Winkel ${number} schneiden (${number})` : `Winkel ${number}`}
      onClick={onChoose}
      className={cx(
        'relative min-h-0 overflow-hidden rounded bg-black text-left',
        isActive && 'outline-2 outline-accent -outline-offset-2',
      )}
    >
      {url ? (
        // Beside the program monitor a camera would be an echo.
        <video
          ref={video}
          src={url}
          muted={!isHeard}
          playsInline
          preload="auto"
          className="size-full object-contain"
        />
      ) : (
        <span className="grid size-full place-items-center text-muted text-xs">
          {angle.name || `Angle ${number}`}
        </span>
      )}
      <span
        className={cx(
          'absolute top-1 left-1 grid size-5 place-items-center rounded text-[11px]',
          isActive ? 'bg-accent text-on-accent' : 'bg-black/60 text-white',
        )}
      >
        {number}
      </span>
      <span className="absolute inset-x-0 bottom-0 truncate bg-black/60 px-1.5 text-[11px] text-white leading-5">
        {angle.name || `Camera ${number}`}
      </span>
      {isActive && (
        <span
          className={cx(
            'absolute top-2 right-2 size-2 rounded-full',
            isRecording ? 'animate-pulse bg-error' : 'bg-accent',
          )}
        />
      )}
    </PlainButton>
  )
}
