/*
 * Packs a timeline or one of its compositions into a zip of JSON files around a Lottie animation.
 * Clips first get unique titles, because the list of changeable properties refers to layers by
 * title instead of id. The same renamed tracks then feed both the animation and that list, so the
 * two agree. A picture is drawn from the finished animation last, and the file is complete without
 * it.
 */
import { strToU8, type Zippable, zipSync } from 'fflate'
import { mayFail } from '@/common/basics'
import { exportCompositionToLottie, type LottieOrder, lottieToDocument } from '@/common/graphics/lottie'
import { firstFreeName } from '@/common/names'
import { type EssentialGraphic, findClip, type TimelineClip } from '@/common/project'
import { timelineEnd } from '@/common/timeline'
import { drawGraphicPicture } from '@/ui/render/graphics'

interface MogrtOrder extends Omit<LottieOrder, 'name'> {
  projectName?: string
  essentialGraphics?: readonly EssentialGraphic[]
  activeCompositionId?: string | null
}

const THUMBNAIL = { width: 320, height: 180 }

const json = (value: unknown) => strToU8(JSON.stringify(value, null, 2))

async function thumbnailOf(...animation: Parameters<typeof lottieToDocument>): Promise<Uint8Array | null> {
  const { doc } = lottieToDocument(...animation)
  const { workArea } = doc.items[0]!.comp
  // The picture shows the middle of the work area: from 0 to 6 that is 3.
  const canvas = await drawGraphicPicture(doc, (workArea[0] + workArea[1]) / 2, THUMBNAIL)
  const blob = await (canvas as OffscreenCanvas | null)?.convertToBlob({ type: 'image/jpeg', quality: 0.7 })
  return blob ? new Uint8Array(await blob.arrayBuffer()) : null
}

/** A template for other projects and programs: the animation, what may be changed in it, and a picture of it. */
export async function exportLottieBasedMogrt(order: MogrtOrder) {
  const { projectName, essentialGraphics = [], compositions, activeCompositionId, measurer } = order
  const name = projectName || 'Untitled Template'
  const active = compositions?.find(({ id }) => id === activeCompositionId)
  const names = new Set<string>()
  /** Ids mean nothing in another project: there, what may be changed is found by name. */
  const named = (clip: TimelineClip) => {
    const title = firstFreeName(clip.title || 'Ebene', (name) => names.has(name))
    names.add(title)
    return { ...clip, title }
  }
  // The active composition's own tracks win; those of the order serve when no composition matches
  // the id.
  const given = active?.tracks ?? order.tracks ?? []
  const tracks = given.map((track) => ({ ...track, clips: track.clips.map(named) }))
  const resolution = order.resolution ?? active?.resolution ?? { width: 1920, height: 1080 }
  const fps = active?.frameRate || order.fps || 30
  // `||` also passes over a duration of 0, so an empty timeline ends up with 10.
  const duration = active?.duration || timelineEnd(tracks) || 10
  const film = { ...order, name, tracks, resolution, fps, duration }
  const { json: animation, warnings } = exportCompositionToLottie(film)
  // Must search the renamed `tracks`, not `given`, to get the titles the animation has. A property
  // whose clip is not among them is dropped.
  const properties = essentialGraphics.flatMap((property) => {
    const found = findClip(tracks, property.clipId)
    return found ? [{ ...property, layer: found.clip.title }] : []
  })
  const files: Zippable = {
    'manifest.json': json({ name, version: '1.0', type: 'lottie', ...resolution, fps, duration }),
    'animation.json': json(animation),
    'essential_properties.json': json(properties),
  }
  const thumbnail = await mayFail('[MOGRT] No thumbnail:', () => thumbnailOf(animation, measurer))
  if (thumbnail) files['thumbnail.jpg'] = thumbnail
  // `\w` knows ASCII letters only, so "Bauchbinde: groß" becomes "Bauchbinde__gro_".
  return { content: zipSync(files), fileName: `${name.replaceAll(/[^\w-]/g, '_')}.mogrt`, warnings }
}
