/*
 * Plays a look in an endless loop over a still picture. A clip made up for the purpose goes
 * through the same filter, camera and overlay functions that take real clips, all at one shared
 * time. The result is laid out at film size and then scaled to cover the box around it.
 */
import { useRef } from 'react'
import { useElapsed } from '@/ui/editor/kit'
import { PREVIEW_PICTURES, previewPictureIndex } from '@/ui/pictures'
import { cameraMoves, EffectOverlayLayer, type Look, pictureFilters } from '@/ui/render/overlays'
import { useInnerSize } from '@/ui/shell/kit'

/** Looks are made for a film, so the sample is a small one. */
const FILM = { width: 640, height: 360 }
/**
 * Length of the loop and of the made-up clip, so the look covers the whole loop.
 */
const SECONDS = 3
/** Milliseconds of one picture. */
const FRAME = 40

/**
 * Copies of the picture swing up to 60px sideways, one full swing per loop, so the restart shows
 * no jump. With a count of 3 the first copy lags by 0.045 of a swing at full opacity, the last by
 * 0.015 at a third. The scale of 1.25 adds 80px on each side of a 640px picture, so the swing
 * bares no edge.
 */
const Trail = ({ picture, count, time }: { picture: string; count: number; time: number }) =>
  Array.from({ length: count }, (_, i) => (
    <img
      key={i}
      src={picture}
      alt=""
      className="absolute inset-0 size-full object-cover"
      style={{
        transform: `translateX(${60 * Math.sin(2 * Math.PI * (time / SECONDS - (count - i) * 0.015))}px) scale(1.25)`,
        opacity: 1 / (i + 1),
      }}
    />
  ))

/** A picture under a running look, drawn as the film draws it. */
export function LookSample({ look }: { look: Look }) {
  const box = useRef<HTMLSpanElement>(null)
  const { width, height } = useInnerSize(box)
  // The larger ratio fills the box and crops the rest: 160×120 gives max(0.25, 0.33), so 0.33.
  const scale = Math.max(width / FILM.width, height / FILM.height)
  // Elapsed milliseconds wrap into seconds from 0 to just under 3; 3500 becomes 0.5.
  const time = (useElapsed(true, FRAME) % (1000 * SECONDS)) / 1000
  const clips = [{ id: `sample-${look.id}`, start: 0, duration: SECONDS, effectId: look.id }]
  const picture = PREVIEW_PICTURES[previewPictureIndex(look.id)]!
  // The inverse of the scale, so 4 at a scale of 0.25. A box without size has scale 0 and counts
  // as 1 here, which avoids a division by zero.
  const film = { ...FILM, dot: 1 / (scale || 1) }
  const filters = pictureFilters(clips, time, film)
  const trail = look.trail?.(look.defaults)
  return (
    <span ref={box} className="absolute inset-0 flex items-center justify-center">
      <span
        className="relative isolate shrink-0 overflow-hidden"
        style={{ ...FILM, transform: `scale(${scale})` }}
      >
        {filters?.defs}
        <span
          className="absolute inset-0"
          style={{ transform: cameraMoves(clips, time, film) || undefined, filter: filters?.filter }}
        >
          <img src={picture} alt="" className="size-full object-cover" />
          {trail && <Trail picture={picture} count={trail.count} time={time} />}
        </span>
        <EffectOverlayLayer effectClips={clips} currentTime={time} frame={film} />
      </span>
    </span>
  )
}
