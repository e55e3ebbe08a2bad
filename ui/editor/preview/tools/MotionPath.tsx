import { useMemo } from 'react'
import { clipAtTime, middleAt } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'
import { listOf } from './CanvasDrawing'
import type { HandToolProps } from './handwork/HandTool'

const SAMPLES = 100

interface MotionPathProps extends Pick<HandToolProps, 'clips' | 'time' | 'sceneAt'> {
  clip: ActiveClip
  unit: number
}

/** The way of a clip whose place is keyed, with its keyframes. */
export function MotionPathOverlay({ clip, clips, time, sceneAt, unit }: MotionPathProps) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the clips say when anything has moved
  const path = useMemo(() => {
    const lists = [clip.keyframes?.posX ?? [], clip.keyframes?.posY ?? []]
    if (!lists.some((list) => list.length >= 2)) return null
    const [scene, duration] = [sceneAt(time), clip.duration || 5]
    /** Where it is seen then, if what leads and holds it stays as it is. */
    const at = (moment: number) => {
      const then = { ...clipAtTime(clip, clip.start + moment), animation: undefined }
      const { x, y } = middleAt(then, scene)
      return { x: scene.width / 2 + x, y: scene.height / 2 + y }
    }
    const times = [...new Set(lists.flat().map(({ time }) => time))].filter(
      (time) => time >= 0 && time <= duration,
    )
    // Thousands of them would lie on each other, and take minutes.
    const every = Math.ceil(times.length / SAMPLES)
    return {
      line: Array.from({ length: SAMPLES + 1 }, (_, i) => at((i / SAMPLES) * duration)),
      keys: times.filter((_, i) => i % every === 0).map(at),
    }
  }, [clip, clips])
  if (!path) return null
  return (
    <>
      <polyline
        points={listOf(path.line)}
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
