/*
 * Draws a layer's time span as a bar that can be moved, trimmed or stretched by pointer and
 * shifted by keyboard. A press first settles the selection through `pressLayer`; after that
 * `layersWith` and `changeWith` find the layers meant, so one gesture can change several. Moves
 * are sent as small deltas, whereas trims and stretches are worked out from the layers as they
 * stood at the press.
 */
import { type KeyboardEvent, memo, type PointerEvent } from 'react'
import { type GraphicLayer, layerStretch } from '@/common/graphics'
import { frameToTicks } from '@/common/time'
import { consume, cx, PlainButton } from '@/ui/shell/kit'
import { dragInFrames } from '../axis/dragInFrames'
import { type TimeView, xOfTicks } from '../axis/timeView'
import { useDesk } from '../desk'
import { changeWith, layersWith, pressLayer } from '../keys/selection'
import { labelColor } from './labels'

/** How much a layer must be stretched to get another length; never shorter than a frame. */
export function stretchForLength(
  layer: Pick<GraphicLayer, 'inPoint' | 'outPoint' | 'stretch'>,
  change: number,
  frame: number,
): number {
  const length = layer.outPoint - layer.inPoint
  const stretch = layerStretch(layer)
  // Without a length there is no ratio to scale by, and the division below would be by zero.
  if (length === 0) return stretch
  // Scales the present stretch by new length over old, rounded to nine decimals. With length 1000,
  // stretch 2 and frame 40, a change of 500 gives 1500 / 1000 * 2 = 3, and one of -2000 stops at a
  // frame: 40 / 1000 * 2 = 0.08.
  return Math.round((Math.max(frame, length + change) / length) * stretch * 1e9) / 1e9
}

interface LayerTimeBarProps {
  layer: GraphicLayer
  view: TimeView
  selected: boolean
}

export const LayerTimeBar = memo(function LayerTimeBar({ layer, view, selected }: LayerTimeBarProps) {
  const desk = useDesk()
  const { compId, fps, run, begin } = desk
  const { id, name, inPoint, outPoint, switches } = layer
  const left = xOfTicks(inPoint, view)
  // At least 2px, so a short layer can still be seen and pressed when zoomed far out.
  const width = Math.max(2, xOfTicks(outPoint, view) - left)

  // `changeWith` looks up the chosen layers at each step and shifts them from where they are now,
  // hence the delta and not the total.
  const shift = (delta: number, coalesceKey: string) =>
    changeWith(desk, 'layer.shift', id, { delta }, coalesceKey)
  const press = (part: 'body' | 'in' | 'out') => (event: PointerEvent) => {
    if (event.button !== 0) return
    event.stopPropagation()
    pressLayer(id, event)
    if (switches.locked) return
    // Must come after `pressLayer`, which may change who is chosen. The list is kept for the whole
    // drag: `total` counts from the press, so adding it to points read afresh would count earlier
    // steps twice.
    const meant = layersWith(desk.getComp(), id).filter((one) => !one.switches.locked)
    const frame = frameToTicks(1, fps)
    dragInFrames(event, {
      kind: 'bar',
      pxPerSecond: view.pxPerSecond,
      fps,
      begin,
      onStep(delta, total, coalesceKey) {
        if (part === 'body') return shift(delta, coalesceKey)
        for (const one of meant) {
          // Alt is taken from the press, so letting go of it during the drag doesn't turn a
          // stretch into a trim.
          if (!event.altKey) {
            // However far a quick pointer goes, a frame is left.
            const trimmed =
              part === 'in'
                ? { inPoint: Math.min(one.inPoint + total, one.outPoint - frame) }
                : { outPoint: Math.max(one.outPoint + total, one.inPoint + frame) }
            run('layer.timing', { compId, layerId: one.id, ...trimmed }, { coalesceKey })
          } else {
            // At the in edge a move to the left, a negative total, makes the layer longer, so the
            // sign is turned: -50 there means 50 more. The opposite edge is the anchor.
            const stretch = stretchForLength(one, part === 'out' ? total : -total, frame)
            const anchor = part === 'out' ? 'in' : 'out'
            run('layer.stretch', { compId, layerIds: [one.id], stretch, anchor, from: one }, { coalesceKey })
          }
        }
      },
    })
  }
  const nudge = (event: KeyboardEvent) => {
    // Without Alt these keys step the playhead.
    const direction = event.altKey ? { ArrowLeft: -1, ArrowRight: 1 }[event.key] : undefined
    const isSelect = event.key === 'Enter'
    if (!direction && !isSelect) return
    consume(event)
    if (isSelect) return void pressLayer(id, event)
    const delta = frameToTicks(direction! * (event.shiftKey ? 10 : 1), fps)
    // The coalesce key is fixed for the bar, so repeated nudges share one, as the steps of a drag
    // do.
    shift(delta, `bar-keys:${id}`)
  }
  const edge = (part: 'in' | 'out') => (
    <span
      key={part}
      title="Trimmen · Alt: Dehnung"
      data-edge={part}
      onPointerDown={press(part)}
      className={cx('absolute inset-y-0 w-1.5 cursor-ew-resize', part === 'in' ? 'left-0' : 'right-0')}
    />
  )
  return (
    <PlainButton
      title={name}
      aria-label={`Zeitbalken ${name}`}
      aria-pressed={selected}
      data-bar={id}
      onPointerDown={press('body')}
      onKeyDown={nudge}
      className={cx(
        'absolute top-1.5 h-4 touch-none rounded-sm border',
        selected ? 'border-accent' : 'border-transparent',
      )}
      style={{
        left,
        width,
        background: `color-mix(in srgb, ${labelColor(layer.label)} 40%, transparent)`,
      }}
    >
      {!switches.locked && (['in', 'out'] as const).map(edge)}
    </PlainButton>
  )
})
