import { type ActiveClip, type Timeline, visibleClipsAt } from '@/common/timeline'
import { effectClipsAt } from '@/ui/render/overlays'
import { ElementStage } from './elementStage'
import { photographPreview } from './photograph'

/** Pixels of a side that are compared as one: edges may lie half a pixel apart. */
const BLOCK = 8
/** Of 255, for the mean of a block. */
const SAME = 24

function meansOf(picture: ImageBitmap): Uint8ClampedArray {
  const [width, height] = [Math.ceil(picture.width / BLOCK), Math.ceil(picture.height / BLOCK)]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, 0, 0, width, height)
  return context.getImageData(0, 0, width, height).data
}

function looksLike(drawn: ImageBitmap, photograph: ImageBitmap): boolean {
  const [ours, theirs] = [meansOf(drawn), meansOf(photograph)]
  return ours.length === theirs.length && ours.every((code, i) => Math.abs(code - theirs[i]!) <= SAME)
}

/** Tells apart what may have to be drawn in another way, and looks again each second. */
function sceneAt(timeline: Timeline, time: number): string {
  const namesOf = (clips: readonly ActiveClip[]): unknown[] =>
    clips.map(({ layerKey, movement, nested = [] }) => [
      ...[layerKey, movement?.role],
      nested.map((picture) => namesOf(picture.clips)),
    ])
  const looks = effectClipsAt(timeline.tracks, time).map(({ id }) => id)
  return JSON.stringify([Math.floor(time), namesOf(visibleClipsAt(timeline, time)), looks])
}

/**
 * Takes the preview's picture frame by frame. The page draws it itself where that looks like a photograph of the
 * scene's first frame: some layers can't be drawn so.
 */
export class Camera {
  private scene: string | null = null
  private isChecked = false
  private stage: ElementStage | null = null

  /** Before the page shows that moment. */
  turnTo(timeline: Timeline, time: number) {
    const scene = sceneAt(timeline, time)
    if (scene === this.scene) return
    this.close()
    this.scene = scene
    this.isChecked = false
  }

  async take(): Promise<ImageBitmap | null> {
    if (this.stage) return this.stage.take()
    const photograph = await photographPreview()
    if (this.isChecked || !photograph) return photograph
    this.isChecked = true
    this.stage = ElementStage.open()
    const drawn = await this.stage?.take().catch(() => null)
    if (!drawn || !looksLike(drawn, photograph)) this.close()
    drawn?.close()
    return photograph
  }

  close() {
    this.stage?.close()
    this.stage = null
  }
}
