/*
 * Burns a running time into the picture as text on a half-clear box. The effect picks the clip's
 * source time or the current time, has it formatted, measures the text, and from that places both
 * box and text.
 */
import { formatTimecode } from '@/common/time'
import { canvasOf, pixelsOf } from '../../canvas'
import type { EffectIn } from '../../types'

export function formatBurnInTimecode(seconds: number, frameRate: number, format: string): string {
  if (format === 'seconds') return `${seconds.toFixed(3)}s`
  // Times that were computed from a frame's number may lie a hair before it.
  if (format === 'frames') return String(Math.floor(seconds * frameRate + 1e-4))
  // The sign is dropped, so a time before zero reads like the same time after it.
  return formatTimecode(Math.abs(seconds), frameRate)
}

export const applyTimecodeBurnIn: EffectIn<'timecode'> = (image, params, frame) => {
  const context = canvasOf(image)
  const { width, height } = image
  const seconds = params.showSourceTC ? frame.clipSourceTime : frame.currentTime
  // A frame rate of 0 falls back to that of the frame.
  const text = formatBurnInTimecode(seconds, params.frameRate || frame.fps, params.format)
  // Sizes are those of a picture with 1080 lines.
  const zoom = height / 1080
  const size = Math.max(1, Math.round(params.fontSize * zoom))
  const padding = params.bgPadding * zoom
  // The padding is part of the margin, so the box, not the text, ends 12 scaled pixels from the
  // picture's edge.
  const margin = 12 * zoom + padding
  context.font = `bold ${size}px "Courier New", monospace`
  const textWidth = context.measureText(text).width
  const isTop = params.position.startsWith('top')
  const isCentered = params.position === 'center'
  const left = isCentered
    ? (width - textWidth) / 2
    : params.position.endsWith('right')
      ? width - textWidth - margin
      : margin
  // Text is taken to reach 0.8 of its size above the baseline and 0.2 below. In the centre, 0.7
  // stands for the height of the characters.
  const baseline = isCentered
    ? (height + size * 0.7) / 2
    : isTop
      ? margin + size * 0.8
      : height - margin - size * 0.2
  // The box goes first, or it would cover the text.
  context.fillStyle = `rgb(0 0 0 / ${params.bgOpacity}%)`
  context.fillRect(
    left - padding,
    baseline - size * 0.8 - padding,
    textWidth + 2 * padding,
    size + 2 * padding,
  )
  context.fillStyle = params.color
  context.fillText(text, left, baseline)
  return pixelsOf(context)
}
