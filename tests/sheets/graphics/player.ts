/*
 * Puts the editor's picture of a graphic above the same moment drawn by an outside Lottie player,
 * for comparison by eye or by screenshot. The three exported functions differ in where the
 * document and the animation come from: a written scene, a foreign animation that is read, or a
 * timeline clip beside a twin. They all end in show, which draws, replaces the previous pair on
 * the page and resolves once the player has been sent to the moment.
 */
import { buildLayerTree, findComp, type GraphicDocument, graphicDocumentFromTracks } from '@/common/graphics'
import {
  documentToLottie,
  exportCompositionToLottie,
  type LottieAnimation,
  lottieToDocument,
} from '@/common/graphics/lottie'
import { SECOND } from '@/common/graphics/testing'
import type { TimelineClip } from '@/common/project'
import { createCanvas, pageTextMeasurer } from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'
import { playedScenes } from './playedScenes'

interface Player {
  loadAnimation(options: object): {
    goToAndStop(frame: number, isFrame: boolean): void
    addEventListener(name: 'DOMLoaded', listener: () => void): void
  }
}

/**
 * The player has to be on the global object before show is called, because nothing here loads it.
 */
declare global {
  /** The program of others, which a test brings along. */
  var lottie: Player
}

const GROUND = '#22262e'

/** The picture of the editor, and that of the player under it. */
async function show(doc: GraphicDocument, animation: LottieAnimation, seconds: number) {
  const compId = doc.settings.activeCompId!
  const { width, height } = findComp(doc, compId)!
  const canvas = createCanvas(width, height)
  const compositor = new CanvasLayerCompositor(canvas)
  // The background is replaced by the colour that also lies behind the player, so transparent
  // graphics stand on the same ground in both halves.
  compositor.render({ ...buildLayerTree(doc, compId, Math.round(seconds * SECOND)), background: GROUND })
  const page = document.createElement('div')
  page.id = 'played'
  page.style.cssText = `position:fixed;z-index:9999;left:0;top:0;width:${width}px;background:${GROUND}`
  const drawn = document.createElement('canvas')
  Object.assign(drawn, { width, height })
  drawn.style.cssText = 'display:block'
  // Copied into an element that can be put on the page, while the compositor is still in use.
  drawn.getContext('2d')!.drawImage(canvas as CanvasImageSource, 0, 0)
  compositor.dispose()
  const container = document.createElement('div')
  container.style.cssText = `width:${width}px;height:${height}px;overflow:hidden`
  page.append(drawn, container)
  // Takes away the pair of an earlier call. The new one isn't in the document yet, so the id can't
  // find it.
  document.getElementById('played')?.remove()
  document.body.append(page)
  const player = globalThis.lottie.loadAnimation({
    container,
    renderer: 'svg',
    loop: false,
    autoplay: false,
    animationData: structuredClone(animation),
  })
  // Seeking waits for this event, since the player has no elements to move before it.
  await new Promise<void>((loaded) => player.addEventListener('DOMLoaded', loaded))
  // The true makes the number count as a frame, not as milliseconds: 1.5 seconds at a rate of 30
  // is frame 45. An animation without a rate is taken to have 30.
  player.goToAndStop(seconds * (animation.fr ?? 30), true)
  return { width, height }
}

/** Shows a graphic as it was written for others. */
export async function playWritten(name: string, seconds: number) {
  const doc = playedScenes[name]!().doc
  const { json, warnings } = documentToLottie(doc, name, pageTextMeasurer())
  // Going through text leaves what a file would hold; undefined members, for instance, disappear.
  return { ...(await show(doc, JSON.parse(JSON.stringify(json)), seconds)), warnings }
}

/** Shows an animation of others as it was read. */
export async function playForeign(animation: LottieAnimation, seconds: number) {
  // Reads a copy, so the player below gets the animation as it came and not as reading may have
  // left it.
  const { doc, lost } = lottieToDocument(structuredClone(animation), pageTextMeasurer())
  return { ...(await show(doc, animation, seconds)), warnings: lost }
}

/** Shows a clip as it was written for others, under one that should look the same. */
export async function playClip(clip: TimelineClip, same: TimelineClip, seconds: number) {
  const resolution = { width: 480, height: 270 }
  // Wraps a clip in a single video track, so both clips take the same way in.
  const tracks = (shown: TimelineClip) => [{ id: 't', name: '', type: 'video' as const, clips: [shown] }]
  const { doc } = graphicDocumentFromTracks(tracks(same), resolution, 30)
  const { json, warnings } = exportCompositionToLottie({ tracks: tracks(clip), resolution })
  // The upper picture comes from same, the lower one from the export of clip.
  return { ...(await show(doc, JSON.parse(JSON.stringify(json)), seconds)), warnings }
}
