import { drawingUrl, filePathOf, isDrawing } from '@/common/media'
import type { TimelineClip } from '@/common/project'

/** Finer steps would have it drawn anew with each move of a slider. */
const SIDES = [2048, 4096, 8192]

/** The address of a picture; a drawing is as sharp there as the clip ever shows it in a frame of this size. */
export function sharpAddress(
  address: string,
  { props, keyframes }: Pick<TimelineClip, 'props' | 'keyframes'>,
  frame: { width: number; height: number },
): string {
  const path = filePathOf(address)
  if (path === address || !isDrawing(path)) return address
  const scales = (['scale', 'scaleX', 'scaleY'] as const).flatMap((name) => [
    props?.[name],
    ...(keyframes?.[name] ?? []).map(({ value }) => value),
  ])
  const largest = Math.max(100, ...scales.map(Number).filter(Number.isFinite)) / 100
  const needed = Math.max(frame.width, frame.height) * largest
  return drawingUrl(path, SIDES.find((side) => side >= needed) ?? SIDES.at(-1)!)
}
