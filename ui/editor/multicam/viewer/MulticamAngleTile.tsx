import { useRef } from 'react'
import type { TimelineClip } from '@/common/project'
import { useEditorSelector } from '@/ui/editor/state'
import { cx, PlainButton } from '@/ui/shell/kit'
import { addressOf, type MulticamAngle } from './angles'
import { useAngleVideo } from './useAngleVideo'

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

export function MulticamAngleTile({
  angle,
  clip,
  number,
  isActive,
  isHeard,
  isRecording,
  onChoose,
}: MulticamAngleTileProps) {
  const video = useRef<HTMLVideoElement>(null)
  const url = useEditorSelector((state) => addressOf(state, clip))
  useAngleVideo(video, angle)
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
