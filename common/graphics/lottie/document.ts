/*
 * Converts whole graphics to Lottie animations and back. On the way out, the exported composition
 * becomes the main layers and those within it become assets, while fonts and losses are gathered
 * across all of them. On the way in, lottieToDocument checks the size, has readDocument build the
 * compositions and checks the result before handing it on. What one side can't hold is returned
 * beside the result and doesn't stop the conversion.
 */
import { mayFail } from '@/common/basics'
import { getGraphicExportMeta } from '../clip/timing'
import { fallbackTextMeasurer } from '../layout/cache'
import type { TextMeasurer } from '../layout/types'
import { isFiniteThroughout } from '../model/checks'
import { compsWithin, findComp, makeComp } from '../model/document'
import type { GraphicComp, GraphicDocument } from '../model/types'
import { fpsToRational } from '../timeline/document'
import { ticksOf } from './read'
import { type Reading, readLayers } from './readLayers'
import { isTooLarge } from './size'
import type { LottieAnimation, LottieAsset, LottieFont } from './types'
import { framesOf } from './write'
import { writeLayers } from './writeLayers'

const VERSION = '5.7.0'

export interface WrittenLottie {
  json: LottieAnimation
  /** What the format can't hold, in words for the user. */
  warnings: string[]
}

/** Texts stand exactly where they are here only with the letters of a page. */
export function documentToLottie(
  doc: GraphicDocument,
  name: string,
  measurer: TextMeasurer = fallbackTextMeasurer,
): WrittenLottie {
  const meta = getGraphicExportMeta(doc)
  const comp = findComp(doc, meta?.compId)
  if (!meta || !comp) throw new Error('Die Grafik hat keine Komposition.')
  // Both are filled by each call of write, so they may be read only once the assets and the main
  // layers are written.
  const fonts = new Map<string, LottieFont>()
  const lost = new Set<string>()
  const write = (id: string) =>
    writeLayers({ doc, comp: findComp(doc, id)!, fps: meta.fps, fonts, measurer, lost })
  const assets = [...compsWithin(doc, meta.compId)].map((id): LottieAsset => {
    const { width: w, height: h } = findComp(doc, id)!
    return { id, nm: doc.items.find((item) => item.id === id)!.name, w, h, layers: write(id) }
  })
  const layers = write(meta.compId)
  const json: LottieAnimation = {
    v: VERSION,
    fr: meta.fpsValue,
    ip: framesOf(meta.startTick, meta.fps),
    op: Math.round(framesOf(meta.endTick, meta.fps)),
    w: comp.width,
    h: comp.height,
    nm: name,
    ddd: 0,
    assets,
    ...(fonts.size > 0 && { fonts: { list: [...fonts.values()] } }),
    layers,
  }
  return { json, warnings: [...lost].map((what) => `${what} können nicht übernommen werden`) }
}

export interface ReadLottie {
  doc: GraphicDocument
  lost: string[]
}

/**
 * Checks only the outer shape: a list of layers and a size above 0. Damage further inside shows
 * when lottieToDocument reads it.
 */
export const isLottie = (value: unknown): value is LottieAnimation =>
  typeof value === 'object' &&
  value !== null &&
  Array.isArray((value as LottieAnimation).layers) &&
  Number((value as LottieAnimation).w) > 0 &&
  Number((value as LottieAnimation).h) > 0

/** An animation as a graphic. Its parts stay what they are: layers, groups, paths, keys. */
export function lottieToDocument(
  animation: LottieAnimation,
  measurer: TextMeasurer = fallbackTextMeasurer,
): ReadLottie {
  let read: ReadLottie | undefined
  let isTooMuch = false
  mayFail('[Lottie]', () => {
    // Comes before reading, so an animation that is too large never reaches readDocument.
    isTooMuch = isTooLarge(animation)
    if (!isTooMuch) read = readDocument(animation, measurer)
  })
  // Thrown out here and not in the callback, so that this case keeps its own message. If the
  // callback stops halfway, read is still unset and the next check reports damage.
  if (isTooMuch) throw new Error('Die Animation ist zu lang und lässt sich nicht lesen.')
  if (!read || !isFiniteThroughout(read.doc))
    throw new Error('Die Animation ist beschädigt und lässt sich nicht lesen.')
  return read
}

function readDocument(animation: LottieAnimation, measurer: TextMeasurer): ReadLottie {
  const { w = 1920, h = 1080, fr = 30, ip = 0, op = 0, nm = 'Animation' } = animation
  const fps = fpsToRational(fr)
  // At least one frame long, even if op is 0 or missing.
  const duration = Math.max(ticksOf(op, fps), ticksOf(1, fps))
  const settings = { fps, duration, background: 'transparent' }
  // The default above only stands in for a missing name; an empty one is replaced here.
  const main = makeComp({ ...settings, width: w, height: h }, nm || 'Animation')
  // If two assets have the same id, the later one wins.
  const stored = new Map((animation.assets ?? []).map((asset) => [asset.id ?? '', asset]))
  const inner = new Map<string, GraphicComp>()
  for (const [id, asset] of stored)
    if (asset.layers) {
      // An asset without a size takes it from the first layer that refers to it, looking through
      // the main layers before those of the assets, and failing that from the animation. Width and
      // height are settled separately.
      const user = [animation.layers, ...[...stored.values()].map(({ layers }) => layers)]
        .flatMap((layers) => layers ?? [])
        .find(({ refId }) => refId === id)
      const size = { width: asset.w ?? user?.w ?? w, height: asset.h ?? user?.h ?? h }
      const end = asset.layers.reduce((last, layer) => Math.max(last, layer.op ?? 0), 0)
      // Must reach to the end of its last layer: in an animation of 60 frames, an asset with a
      // layer up to 90 gets 90 frames, and one that ends at 20 gets 60.
      const length = Math.max(duration, ticksOf(end, fps))
      inner.set(id, makeComp({ ...settings, ...size, duration: length }, asset.nm || id))
    }
  const lost = new Set<string>()
  // All compositions exist before any layer is read, so a layer can refer to an asset that comes
  // later. Keys are the ids of the animation, while the values carry those of the new
  // compositions.
  const comps: Reading['comps'] = new Map(
    [...inner].map(([id, { id: compId, comp }]) => [
      id,
      { id: compId, width: comp.width, height: comp.height },
    ]),
  )
  // Gives back a copy with layers and leaves the item as it was. The calls share lost, so a loss
  // that occurs in several compositions is named once.
  const filled = (item: GraphicComp, layers: LottieAnimation['layers']): GraphicComp => {
    const fonts = animation.fonts?.list ?? []
    const reading = { comp: item.comp, assets: stored, comps, fonts, measurer, lost }
    return { ...item, comp: { ...item.comp, layers: readLayers(layers ?? [], reading) } }
  }
  const shown = filled(main, animation.layers)
  // Time counts from frame 0, so ip only moves the start of the work area: 10 and 60 make a
  // composition of 60 frames with a work area from 10 to 60.
  const items = [
    { ...shown, comp: { ...shown.comp, workArea: [ticksOf(ip, fps), duration] as const } },
    ...[...inner].map(([id, item]) => filled(item, stored.get(id)!.layers)),
  ]
  return { doc: { settings: { activeCompId: main.id }, items }, lost: [...lost] }
}
