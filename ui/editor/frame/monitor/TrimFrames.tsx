/*
 * Draws two source pictures side by side over the program for as long as the editor state holds a
 * trimMonitor entry that can be shown. TrimFrames decides which clip, medium, time and label each
 * side gets; SourceFrame turns them into an image or, for films and freeze frames, a canvas filled
 * by a scrub source. That source is asked again whenever address, time or label changes, and the
 * earlier wish is withdrawn first.
 */
import { useEffect, useRef } from 'react'
import { type MediaItem, showsMedium, type TimelineClip } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { drawSmall, elementTimeOf, mediaAddress, scrubSource } from '@/ui/editor/preview'
import { useEditorSelector } from '@/ui/editor/state'

interface FrameProps {
  clip: TimelineClip | null | undefined
  media: MediaItem | null | undefined
  time: number | undefined
  label: string
}

/** One picture of a source. While it is being found the one before stays. */
function SourceFrame({ clip, media, time = 0, label }: FrameProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const address = clip && mediaAddress(media, clip, { proxyMode: 'proxy' })
  const isFilm = clip?.type === 'video' || clip?.isFreezeFrame
  const fps = useEditorSelector((state) => state.fps || 30)
  // A freeze frame's own source time wins over the time handed in, so its picture stays put while
  // the caption below still counts with the trim.
  const fileTime = clip ? elementTimeOf({ ...clip, clipTime: clip.freezeSourceTime ?? time }) : 0
  useEffect(() => {
    if (!isFilm || !address) return
    const source = scrubSource(address)
    // In a slip both sides show the same clip and so the same address. Their labels differ, which
    // gives each side a key of its own.
    const key = `trim ${label}`
    source.want(key, {
      time: fileTime,
      // A picture may arrive when the canvas is already gone, so the ref is checked first.
      show: (picture) => canvas.current && drawSmall(canvas.current, picture),
    })
    return () => source.forget(key)
  }, [isFilm, address, fileTime, label])
  return (
    <figure className="relative flex min-w-0 flex-1 items-center justify-center bg-black">
      {address && !isFilm && <img src={address} alt="" className="max-h-full max-w-full object-contain" />}
      {isFilm && <canvas ref={canvas} className="size-full object-contain" />}
      <figcaption className="absolute bottom-2 left-2 rounded bg-scrim px-2 py-0.5 text-[11px] text-text">
        {clip ? `${label} ${formatTimecode(time, fps)}` : 'Kein Clip'}
      </figcaption>
    </figure>
  )
}

/** The two pictures that a trim, a roll or a slip is about, over the program. */
export function TrimFrames() {
  const shown = useEditorSelector((state) => state.trimMonitor)
  // Titles, sounds and compositions are only seen in the program.
  if (!shown || [shown.clipA, shown.clipB].some((clip) => clip && !showsMedium(clip))) return null
  // A slip moves one clip's content, so both sides take clipA, at timeA and timeB.
  const { mode, clipA, mediaA, timeA, timeB } = shown
  const isSlip = mode === 'slip'
  return (
    <div data-testid="trim-frames" className="absolute inset-0 z-30 flex gap-0.5 bg-surface">
      <SourceFrame clip={clipA} media={mediaA} time={timeA} label={isSlip ? 'Anfang' : 'Ende'} />
      <SourceFrame
        clip={isSlip ? clipA : shown.clipB}
        media={isSlip ? mediaA : shown.mediaB}
        time={timeB}
        label={isSlip ? 'Ende' : 'Anfang'}
      />
    </div>
  )
}
