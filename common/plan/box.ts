import { type ClipProps, canvasOf, type EditorState, type MediaItem } from '@/common/project'
import { unreadable } from './unfit'

const PERCENT = /^\s*(-?\d+(?:\.\d+)?)\s*%?\s*$/

/** Reads "0%,50%,100%,50%": x, y, width and height of the frame. */
export function boxIn(text: string) {
  const numbers = text.split(',').map((part) => Number(PERCENT.exec(part)?.[1] ?? Number.NaN))
  const [x, y, w, h] = numbers as [number, number, number, number]
  if (numbers.length !== 4 || numbers.some(Number.isNaN) || w <= 0 || h <= 0) throw unreadable()
  return { x, y, w, h }
}

/** Has a picture cover its box from the middle, or lie whole in it. */
export function boxProps(
  state: EditorState,
  medium: MediaItem | undefined,
  box: ReturnType<typeof boxIn>,
): ClipProps {
  const canvas = canvasOf(state)
  const size = { width: medium?.width || canvas.width, height: medium?.height || canvas.height }
  const isWhole = Boolean(medium?.sticker || medium?.fitContain)
  const whole = Math.min(canvas.width / size.width, canvas.height / size.height)
  const [across, down] = [
    (canvas.width * box.w) / 100 / size.width,
    (canvas.height * box.h) / 100 / size.height,
  ]
  const scale = (isWhole ? Math.min(across, down) : Math.max(across, down)) / whole
  return {
    // Rounded up: else a line of the ground shows at the edge.
    scale: Math.ceil(scale * 10_000) / 100,
    posX: Math.round(((box.x + box.w / 2) / 100 - 0.5) * canvas.width),
    posY: Math.round(((box.y + box.h / 2) / 100 - 0.5) * canvas.height),
    ...(isWhole ? { fitContain: true } : { clipRect: box }),
  }
}
