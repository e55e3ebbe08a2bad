/*
 * Carries a timeline to a Lottie animation and back, with a graphic document as the step between.
 * On the way out, tracks become a document, nested compositions and graphic clips are resolved
 * through a callback, and whatever is left behind is gathered as warnings. On the way in, the
 * animation becomes either separate clips or a single graphic clip, depending on whether clips can
 * show it unchanged.
 */
import { counted } from '@/common/basics'
import { type Composition, clipIs, clipKind, type TimelineClip, type TimelineTrack } from '@/common/project'
import { buildGraphicClip, resolveGraphicComp } from '../clip/clip'
import { graphicAsClips, withGround } from '../clips/layers'
import { isAnimated } from '../keys/value'
import type { TextMeasurer } from '../layout/types'
import { asGraphicDocument, findComp } from '../model/document'
import { findGroup, leavesOf } from '../model/tree'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import { graphicDocumentFromTracks } from '../timeline/document'
import { documentToLottie, lottieToDocument, type WrittenLottie } from './document'
import type { LottieAnimation } from './types'

const isRaster = (clip: TimelineClip) => clipKind(clip)?.picture === 'file'

/** What of a timeline an animation for the web can't show. */
function undrawable(tracks: readonly TimelineTrack[]): string[] {
  const clips = tracks
    .filter(({ hidden }) => !hidden)
    .flatMap(({ clips }) => clips ?? [])
    .filter(({ disabled, guideLayer }) => !disabled && !guideLayer)
  const raster = clips.filter(isRaster).length
  const [sounds, looks] = ['audio', 'effect'].map((kind) => clips.filter(({ type }) => type === kind).length)
  const drawn = clips.filter((clip) => !isRaster(clip) && clip.type !== 'audio')
  const changed = drawn.filter(
    ({ effects, effectInstances }) => effects?.length || effectInstances?.length,
  ).length
  // A count of 0 ends its expression as the number 0, which the filter for strings then removes.
  return [
    raster &&
      `${counted(raster, 'Clip mit Video oder Bild fehlt', 'Clips mit Video oder Bild fehlen')}: Das Format kennt nur gezeichnete Formen.`,
    sounds && `${counted(sounds, 'Audio-Clip fehlt', 'Audio-Clips fehlen')}.`,
    looks && `${counted(looks, 'Overlay fehlt', 'Overlays fehlen')}.`,
    changed && `Die Effekte von ${counted(changed, 'Clip', 'Clips')} fehlen.`,
  ].filter((warning) => typeof warning === 'string')
}

export interface LottieOrder {
  name?: string
  tracks?: readonly TimelineTrack[] | null
  resolution?: { width: number; height: number }
  fps?: number
  /** Seconds. */
  duration?: number
  compositions?: readonly Composition[] | null
  measurer?: TextMeasurer
}

/** The drawn clips of a timeline as a Lottie animation, the first track on top as in the film. */
export function exportCompositionToLottie({
  name = 'Composition',
  tracks,
  resolution = { width: 1920, height: 1080 },
  fps = 30,
  duration = 10,
  compositions,
  measurer,
}: LottieOrder): WrittenLottie {
  // Collects the tracks of nested compositions too. As a set it counts a composition used several
  // times once.
  const shown = new Set(tracks)
  const lost = new Set<string>()
  const graphicOf = (...[tracks, ...order]: Parameters<typeof graphicDocumentFromTracks>) => {
    // In a film solo is about sounds; in a graphic it hides all other layers.
    const seen = tracks?.map((track) => ({ ...track, solo: false }))
    const { doc, warnings } = graphicDocumentFromTracks(seen, ...order)
    for (const warning of warnings) lost.add(warning)
    return doc
  }
  // Makes the callback that resolves a clip to a document. `above` holds the ids of the
  // compositions on the way down: if A holds B and B holds A, the inner A gives null and the
  // descent ends.
  const nested =
    (above: readonly string[]) =>
    (clip: TimelineClip): GraphicDocument | null => {
      if (clip.type === 'graphic') {
        const doc = asGraphicDocument(clip.graphicDocument)
        const found = resolveGraphicComp(clip)
        if (!doc || !found) return null
        // The clip may show another composition than the document's main one, so that one is made
        // the main one in a copy.
        const settings = { ...doc.settings, mainCompId: found.id }
        return withGround({ ...doc, settings })
      }
      const id = clip.compositionId
      const inner = clip.type === 'precomp' && compositions?.find((composition) => composition.id === id)
      if (!inner || above.includes(inner.id)) return null
      const path = nested([...above, inner.id])
      // Has to happen before the warnings are put together at the end, which look at all tracks
      // gathered here.
      for (const track of inner.tracks) shown.add(track)
      const doc = graphicOf(inner.tracks, resolution, fps, inner.duration, path, measurer)
      // A collapsed composition passes its layers through to the one around it, so its background
      // isn't painted.
      return clip.collapseTransformations || !inner.backgroundColor
        ? doc
        : withGround(doc, inner.backgroundColor)
    }
  const doc = graphicOf(tracks, resolution, fps, duration, nested([]), measurer)
  const { json, warnings } = documentToLottie(doc, name, measurer)
  // The range and rate of the timeline override those of the written document: 10 s at 30 fps end
  // at frame 300, 2.5 s at 25 fps at 63, rounded from 62.5.
  return {
    json: { ...json, ip: 0, op: Math.round(duration * fps), fr: fps },
    warnings: [...undrawable([...shown]), ...lost, ...warnings],
  }
}

/** Clips hold one outline with one fill and one line; what is more stays a graphic. */
const isPlain = (clip: TimelineClip) => clipIs(clip, 'layer') && !clip.props?.fills && !clip.props?.strokes

/** Layers that hang on each other and move: apart, each would need a keyframe for every frame. */
function isRigged({ layers }: GraphicCompBody): boolean {
  const moves = ({ root }: GraphicLayer) => leavesOf(findGroup(root, 'transform')!).some(isAnimated)
  const hung = layers.filter(({ parentId }) => parentId)
  const holding = new Set(hung.map(({ parentId }) => parentId))
  // Either side is enough: a moving child on a still parent, or a still child on a moving one.
  // Links between layers that all stand still don't count.
  return hung.some(moves) || layers.some((layer) => holding.has(layer.id) && moves(layer))
}

/**
 * An animation as clips: one for each of its layers when clips can show them just the same, else one graphic that
 * holds them all.
 */
export function lottieToClips(
  animation: LottieAnimation,
  manifest: { name?: string } | null,
  startTime: number,
  measurer?: TextMeasurer,
): { clips: TimelineClip[]; duration: number; lost: string[]; canvas: { width: number; height: number } } {
  const { doc, lost } = lottieToDocument(animation, measurer)
  const comp = findComp(doc, doc.settings.activeCompId)!
  // `lostFeatures` is what separate clips couldn't show. It only decides the form below and isn't
  // reported, as the single graphic keeps the whole document.
  const { clips, lostFeatures, canvas } = graphicAsClips(doc)!
  // More clips than layers would mean that a layer was split up, so that too leads to a single
  // graphic.
  const isWhole =
    lostFeatures.length === 0 && clips.every(isPlain) && clips.length <= comp.layers.length && !isRigged(comp)
  const name = manifest?.name || animation.nm || 'Animation'
  // If no graphic clip can be built, the list is empty and the duration below is 0.
  const own = isWhole ? clips : [buildGraphicClip({ doc, name, canvas })].flatMap((clip) => clip ?? [])
  return {
    clips: own.map((clip) => ({ ...clip, start: startTime + clip.start })),
    duration: own.reduce((end, clip) => Math.max(end, clip.start + clip.duration), 0),
    lost,
    canvas,
  }
}
