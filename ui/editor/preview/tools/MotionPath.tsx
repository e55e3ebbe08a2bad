import { useMemo } from 'react'
import { keyframeValueAt } from '@/common/keyframes'
import type { TimelineClip } from '@/common/project'

const SAMPLES = 100

interface MotionPathProps {
  clip: TimelineClip
  canvas: { width: number; height: number }
  unit: number
}

/** The way of a clip whose place is keyed, with its keyframes. */
export function MotionPathOverlay({ clip, canvas, unit }: MotionPathProps) {
  const { keyframes, props } = clip
  const duration = clip.duration || 5
  const path = useMemo(() => {
    const lists = [keyframes?.posX ?? [], keyframes?.posY ?? []]
    if (!lists.some((list) => list.length >= 2)) return null
    const at = (time: number) => ({
      x: canvas.width / 2 + keyframeValueAt(keyframes, 'posX', time, Number(props?.posX) || 0),
      y: canvas.height / 2 + keyframeValueAt(keyframes, 'posY', time, Number(props?.posY) || 0),
    })
    const times = new Set(lists.flat().map(({ time }) => time))
    return {
      line: Array.from({ length: SAMPLES + 1 }, (_, i) => at((i / SAMPLES) * duration)),
      keys: [...times].filter((time) => time >= 0 && time <= duration).map(at),
    }
  }, [keyframes, props?.posX, props?.posY, duration, canvas.width, canvas.height])
  if (!path) return null
  return (
    <>
      <polyline
        points={path.line.map(({ x, y }) => `${x},${y}`).join(' ')}
        className="fill-none stroke-accent/60"
        strokeWidth={1.5 * unit}
        strokeDasharray={`${5 * unit} ${3 * unit}`}
      />
      {path.keys.map(({ x, y }, index) => (
        <rect
          key={index}
          x={-3 * unit}
          y={-3 * unit}
          width={6 * unit}
          height={6 * unit}
          transform={`translate(${x} ${y}) rotate(45)`}
          className="fill-accent/80"
        />
      ))}
    </>
  )
}
