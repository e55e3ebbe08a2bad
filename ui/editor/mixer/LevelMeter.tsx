/*
 * Draws a level in decibels as a column of 20 segments lit from the bottom, with the unlit ones
 * left faintly visible so the scale can still be read.
 */
import { clamp } from '@/common/basics'
import { FLOOR_DB } from './useTrackLevel'

const SEGMENTS = 20
const TOP_DB = 6

const colourOf = (segment: number) => {
  const place = (segment / SEGMENTS) * 100
  return place > 88 ? '#ef4444' : place > 70 ? '#eab308' : '#22c55e'
}

/** How many segments a level lights, from the bottom. */
const litSegments = (level: number) =>
  Math.round((SEGMENTS * (clamp(level, FLOOR_DB, TOP_DB) - FLOOR_DB)) / (TOP_DB - FLOOR_DB))

export function LevelMeter({ level = FLOOR_DB }: { level?: number }) {
  // At 0 dB this is 20 * 60 / 66, rounded to 18, so both red segments stay dark; 2 dB gives 19 and
  // lights the first.
  const lit = litSegments(level)
  return (
    <div aria-hidden="true" data-level={level} className="flex h-20 w-1.5 flex-col-reverse gap-px">
      {Array.from({ length: SEGMENTS }, (_, segment) => (
        <span
          key={segment}
          className="flex-1 rounded-[1px]"
          style={{ background: colourOf(segment), opacity: segment < lit ? 1 : 0.09 }}
        />
      ))}
    </div>
  )
}
