import { fitInto } from '@/common/geometry'
import type { EditorState, TimelineClip } from '@/common/project'
import { createOffer } from '@/common/store'
import { renderClipEffects } from '@/ui/render/effects'
import { drawnEffects } from '../layers/clipEffects'
import { isDrawable, sizeOfPicture } from '../layers/effectFrame'
import { missingColoursOf } from '../layers/screenColours'
import { colourMoment } from './colourMoment'
import type { PictureElement, PreviewElements } from './previewScope'

/** The elements of the preview that the user looks at. */
export const { get: shownElements, offer: offerElements } = createOffer<PreviewElements>()

/** Compositions, graphics and stickers show pictures of their own. */
const largestPicture = (layer: HTMLElement | undefined) =>
  [...(layer?.querySelectorAll<PictureElement>('video, canvas, img') ?? [])]
    .filter(isDrawable)
    .toSorted((one, other) => other.offsetWidth * other.offsetHeight - one.offsetWidth * one.offsetHeight)[0]

/**
 * What a clip's colour settings are laid over: its own picture as cropped and with its effects, small and without all
 * that lies beside or above it. Null while it shows none.
 */
export function clipPicture(
  clip: TimelineClip,
  { lutTables }: Pick<EditorState, 'lutTables'>,
  /** On the timeline, where the preview stands. */
  time: number,
  side: number,
): OffscreenCanvas | null {
  const shown = shownElements()
  const source = shown?.pictures.get(clip.id) ?? largestPicture(shown?.layerWrappers.get(clip.id))
  if (!isDrawable(source)) return null
  const [fullWidth, fullHeight] = sizeOfPicture(source)
  const {
    cropLeft = 0,
    cropTop = 0,
    cropRight = 0,
    cropBottom = 0,
  } = (clip.props ?? {}) as Record<string, number>
  const width = (fullWidth * Math.max(1, 100 - cropLeft - cropRight)) / 100
  const height = (fullHeight * Math.max(1, 100 - cropTop - cropBottom)) / 100
  const fit = fitInto({ width, height }, { width: side, height: side }, 'contain')
  const canvas = new OffscreenCanvas(Math.max(1, Math.round(fit.width)), Math.max(1, Math.round(fit.height)))
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const from = [(fullWidth * cropLeft) / 100, (fullHeight * cropTop) / 100, width, height] as const
  context.drawImage(source, ...from, 0, 0, canvas.width, canvas.height)
  missingColoursOf(source)?.(context)
  const moment = colourMoment(clip, time)
  const frame = { ...moment.frame, scale: canvas.width / width, lutTables }
  const { picture } = renderClipEffects(canvas, drawnEffects(moment.clip, null), frame)
  if (picture === canvas) return canvas
  context.clearRect(0, 0, canvas.width, canvas.height)
  context.drawImage(picture, 0, 0)
  return canvas
}
