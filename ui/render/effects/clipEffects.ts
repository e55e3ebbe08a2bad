import { getEffectDefinition } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { inLinearLight, withLightColours } from './inLinearLight'
import { blendByMaskCoverage, drawEffectMasks, rasterizeEffectMasks } from './masks'
import { hasSlowShaders, type RunInput, type RunResult, resolved, runOnGpu, tableOf } from './onGpu'
import { ownScale } from './ownPicture'
import { type ClipPicture, paint, readPixels, resultSurface, sizeOf, surface } from './picture'
import { copyPixels } from './pixels'
import { type EffectSide, effectSide } from './registry'
import { applyColourTable } from './software/colourTable'
import { painters } from './software/painters'
import { inDrawingOrder, runOnCpu } from './stack'
import type { EffectFrame, Pixels } from './types'

interface DrawnEffects {
  /** To be drawn at once: the next call draws over it. The source itself when there was nothing to do. */
  picture: ClipPicture
  /** Ids of effects that could not be drawn. */
  undrawn: string[]
  /** The picture is another one at each moment, even with the same values. */
  moves: boolean
}

/** All that a picture depends on besides its source, for effects that don't move by themselves. */
export const effectValuesKey = (
  instances: readonly EffectInstance[],
  frame: EffectFrame,
  size: readonly number[],
): string =>
  JSON.stringify([
    ...[size, frame.scale, frame.linearLight, frame.bezierMasks, frame.inFrame],
    resolved(inDrawingOrder(instances), frame),
  ])

/** Neighbours of one side go together, so that the picture changes sides as seldom as possible. */
export function runsOf(instances: readonly EffectInstance[], areShadersSlow?: () => boolean) {
  const runs: { side: EffectSide; instances: EffectInstance[] }[] = []
  for (const instance of inDrawingOrder(instances)) {
    const side = effectSide(instance.effectId, areShadersSlow)
    if (side === 'controls') continue
    const last = runs.at(-1)
    // One table for several colour rules knows no places.
    const isApart = side === 'table' && [instance, last?.instances[0]].some((own) => own?.maskIds?.length)
    if (last?.side === side && !isApart) last.instances.push(instance)
    else runs.push({ side, instances: [instance] })
  }
  return runs
}

/** How far back effects look, in frames. */
export const earlierFramesOf = (instances: readonly EffectInstance[]) =>
  Math.max(
    0,
    ...instances.map(({ enabled, effectId }) =>
      enabled ? (getEffectDefinition(effectId)?.earlierFrames ?? 0) : 0,
    ),
  )

/** Tables from files, the colours of brushes and those of middle tones mean the codes of a picture, not its light. */
const MADE_FOR_CODES = new Set([
  'importedLut',
  'paintStrokes',
  'puppetWarp',
  'liquifyMesh',
  'tritone',
  'toner',
])

/**
 * Draws a clip's effects over its picture, each on its one proper side. Preview, film and graphics all draw
 * through here, which is why they look the same.
 */
export function renderClipEffects(
  source: ClipPicture,
  instances: readonly EffectInstance[],
  frame: EffectFrame,
): DrawnEffects {
  const { width, height } = sizeOf(source)
  const runs = runsOf(instances, () => hasSlowShaders(width, height))
  const undrawn = runs.flatMap(({ side, instances }) =>
    side === 'nobody' ? instances.map(({ effectId }) => effectId) : [],
  )
  const drawable = runs.filter(({ side }) => side !== 'nobody')
  if (!drawable.length || !width || !height) return report({ picture: source, undrawn, moves: false })

  if (frame.linearLight) {
    const inOrder = inDrawingOrder(instances)
    const areForCodes = MADE_FOR_CODES.has(inOrder[0]!.effectId)
    const next = inOrder.findIndex(({ effectId }) => MADE_FOR_CODES.has(effectId) !== areForCodes)
    // Each in its turn: a key, for one, no longer finds a colour that a table has changed.
    if (next > 0) {
      const before = renderClipEffects(source, inOrder.slice(0, next), frame)
      const after = renderClipEffects(before.picture, inOrder.slice(next), frame)
      return { ...after, undrawn, moves: before.moves || after.moves }
    }
    if (areForCodes) return renderClipEffects(source, inOrder, { ...frame, linearLight: false })
    return inLinearLight(source, { width, height }, frame, (light, moment) =>
      renderClipEffects(
        light,
        inOrder.map((instance) => withLightColours(instance, moment.time)),
        moment,
      ),
    )
  }
  let current: ClipPicture | Pixels = source
  let moves = false
  for (const run of drawable) {
    const isLast = run === drawable.at(-1)
    const result: RunResult =
      runners[run.side]?.({ ...run, original: source, current, width, height, frame, isLast }) ??
      runOnCpu(pixelsOf(current, width, height), run.instances, frame)
    current = result.image
    moves ||= result.moves ?? false
    undrawn.push(...result.undrawn)
  }
  return report({ picture: 'data' in current ? paint(current) : current, undrawn, moves })
}

const pixelsOf = (picture: ClipPicture | Pixels, width: number, height: number) =>
  'data' in picture ? picture : readPixels(picture, width, height)

/** Those beside the CPU, which takes over where one answers nothing. */
const runners: Partial<Record<EffectSide, (run: RunInput) => RunResult | null>> = {
  gpu: runOnGpu,
  table(run) {
    const table = tableOf(run)
    if (!table) return table === undefined ? runOnGpu(run) : null
    const { current, width, height, frame } = run
    const image = pixelsOf(current, width, height)
    const masks = masksOf(run.instances[0]!, frame)
    const coverage = masks && rasterizeEffectMasks(...masks, width, height, frame)
    const before = coverage && copyPixels(image)
    applyColourTable(image, table)
    return { image: before ? blendByMaskCoverage(before, image, coverage) : image, undrawn: [] }
  },
  canvas({ current, width, height, instances, frame }) {
    let image = 'data' in current ? paint(current) : current
    const own = { ...frame, scale: ownScale(frame) }
    for (const instance of resolved(instances, frame)) {
      const masks = masksOf(instance, frame)
      const coverage = masks && drawEffectMasks(...masks, width, height, frame)
      const drawn = painters[instance.effectId]!(image, width, height, instance.params, own)
      image = coverage ? within(coverage, image, drawn) : drawn
    }
    return { image, undrawn: [] }
  },
}

const masksOf = ({ maskIds }: Pick<EffectInstance, 'maskIds'>, { bezierMasks }: EffectFrame) =>
  maskIds?.length && bezierMasks ? ([bezierMasks, maskIds] as const) : null

function within(coverage: OffscreenCanvas, around: ClipPicture, covered: ClipPicture): OffscreenCanvas {
  const { width, height } = coverage
  const inside = surface('inside masks', width, height)
  inside.drawImage(covered, 0, 0, width, height)
  inside.globalCompositeOperation = 'destination-in'
  inside.drawImage(coverage, 0, 0)
  inside.globalCompositeOperation = 'source-over'
  const result = resultSurface(around, width, height)
  result.drawImage(around, 0, 0, width, height)
  result.globalCompositeOperation = 'destination-out'
  result.drawImage(coverage, 0, 0)
  result.globalCompositeOperation = 'lighter'
  result.drawImage(inside.canvas, 0, 0)
  result.globalCompositeOperation = 'source-over'
  return result.canvas
}

const reported = new Set<string>()

function report(drawn: DrawnEffects): DrawnEffects {
  for (const effectId of drawn.undrawn) {
    if (reported.has(effectId)) continue
    reported.add(effectId)
    console.warn('This effect can not be drawn and is left out:', effectId)
  }
  return drawn
}
