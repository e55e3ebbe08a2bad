import { formatTimecode } from '@/common/time'

const CORNERS: Record<string, ['top' | 'bottom', 'left' | 'right']> = {
  'top-left': ['top', 'left'],
  'top-right': ['top', 'right'],
  'bottom-left': ['bottom', 'left'],
  'bottom-right': ['bottom', 'right'],
}

export function TimecodeOverlay({
  time,
  fps,
  position,
  unit,
}: {
  time: number
  fps: number
  position?: string
  unit: number
}) {
  const [vertical, horizontal] = CORNERS[position ?? ''] ?? ['top', 'left']
  return (
    <div
      className="pointer-events-none absolute select-none bg-black/60 font-mono font-semibold text-white"
      style={{
        [vertical]: 8 * unit,
        [horizontal]: 8 * unit,
        zIndex: 99992,
        fontSize: 13 * unit,
        lineHeight: 1.4,
        padding: `${2 * unit}px ${6 * unit}px`,
        borderRadius: 3 * unit,
        letterSpacing: 0.5 * unit,
      }}
    >
      {formatTimecode(time, fps)}
    </div>
  )
}
