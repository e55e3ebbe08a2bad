import { filterValues } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import {
  clipPropertiesOf,
  type ExportTimelinePayload,
  type MediaItem,
  type RenderPass,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { isOnlyPlaced, withoutColours, withoutCuts } from '@/common/timeline'

const radians = (degrees: unknown) => (Number(degrees) * Math.PI) / 180 || 0

/** Where a turned clip looks, from -1 to 1 on each axis, as shares of red, green and blue. */
function normalOf({ props = {} }: Pick<TimelineClip, 'props'>): [number, number, number] {
  const [a, b] = [radians(props.rotationX), radians(props.rotationY)]
  const share = (value: number) => (value + 1) / 2
  return [share(Math.sin(b) * Math.cos(a)), share(-Math.sin(a)), share(-Math.cos(b) * Math.cos(a))]
}

/** Gives every painted pixel of a layer one colour. */
const paintFilter = (id: string, [red, green, blue]: readonly number[]) =>
  `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%" color-interpolation-filters="sRGB">` +
  `<feColorMatrix values="0 0 0 0 ${red} 0 0 0 0 ${green} 0 0 0 0 ${blue} 0 0 0 1 0"/></filter>`

/** This far before the picture a clip is white, and as far behind it black. */
const DEPTH = 1000
const greyOf = ({ props = {} }: Pick<TimelineClip, 'props'>): number[] => {
  const depth = Number(props.translateZ ?? props.posZ) || 0
  const share = Math.min(1, Math.max(0, 0.5 + depth / (2 * DEPTH)))
  return [share, share, share]
}

/** The shadow of a clip without the clip; nothing where it has none. */
function shadowFilter(id: string, { effectInstances }: TimelineClip): string {
  const shadow = effectInstances?.find(
    ({ effectId, enabled }) => effectId === 'dropShadow' && enabled !== false,
  )
  const {
    offsetX = 5,
    offsetY = 5,
    blur = 10,
    opacity = 50,
  } = (shadow?.params ?? {}) as Record<string, number>
  const strength = shadow ? opacity / 100 : 0
  // A project may come from anybody, and this becomes a part of the page.
  const [dx, dy] = [offsetX, offsetY].map((offset) => Number(offset) || 0)
  return (
    `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%" color-interpolation-filters="sRGB">` +
    `<feOffset in="SourceAlpha" dx="${dx}" dy="${dy}"/><feGaussianBlur stdDeviation="${blur / 2}"/>` +
    `<feColorMatrix values="0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 ${strength} 0"/></filter>`
  )
}

const SHADE = 'brightness(0) blur(8px) opacity(0.5)'

/** What each pass paints in place of a clip. */
const PASSES: Readonly<Record<Exclude<RenderPass, 'ao'>, typeof shadowFilter>> = {
  normal: (id, clip) => paintFilter(id, normalOf(clip)),
  depth: (id, clip) => paintFilter(id, greyOf(clip)),
  shadow: shadowFilter,
}

/** What leaves a picture whole, wherever it stands. */
const PLACES = [...clipPropertiesOf('place', 'stretch', 'space'), 'enable3D']

const isWhole = ({ effectInstances = [], ...clip }: TimelineClip) =>
  isOnlyPlaced({
    ...withoutColours(withoutCuts(clip)),
    enable3D: undefined,
    keyframes: undefined,
    speed: undefined,
    props: filterValues(withoutColours(withoutCuts(clip)).props, (_, key) => !PLACES.includes(key)),
  }) &&
  effectInstances.every(
    ({ enabled, effectId }) =>
      enabled === false || effectId === 'dropShadow' || getEffectDefinition(effectId)?.category === 'color',
  )

const shapeOf = ({ width, height }: { width: number; height: number }) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="${width}" height="${height}"/></svg>`)}`

/** A pass shows where clips are, not what: films in them needn't be read. */
export function withShapes(payload: ExportTimelinePayload): ExportTimelinePayload {
  const media = payload.media as MediaItem[]
  const shapes = new Map(
    media.flatMap((item) => {
      const { id, type, url, width, height } = item
      // Pages have H.264 in these files, which can't be seen through.
      if (type !== 'video' || !url?.endsWith('.mp4') || !width || !height) return []
      return [
        [
          id,
          {
            id: `shape-${id}`,
            name: item.name,
            type: 'image',
            width,
            height,
            url: shapeOf({ width, height }),
          },
        ],
      ]
    }),
  )
  const tracks = payload.tracks.map((track) => ({
    ...track,
    clips: track.clips.map((clip): TimelineClip => {
      const shape =
        clip.mediaId && clip.type === 'video' && isWhole(clip) ? shapes.get(clip.mediaId) : undefined
      return shape ? { ...clip, type: 'image', mediaId: shape.id, url: shape.url } : clip
    }),
  }))
  return { ...payload, tracks, media: [...media, ...shapes.values()] as ExportTimelinePayload['media'] }
}

export function showPass(pass: RenderPass, tracks: readonly TimelineTrack[]) {
  const style = document.createElement('style')
  const rule = (selector: string, filter: string) =>
    `${selector} { filter: ${filter} !important; mix-blend-mode: normal !important; }`
  if (pass === 'ao') {
    style.textContent = rule('[data-clip-id]:not([data-clip-id] *)', SHADE)
    document.head.append(style)
    return
  }
  const filter = PASSES[pass]
  const clips = tracks.flatMap(({ clips }) => clips)
  const filters = document.createElement('div')
  filters.style.cssText = 'position: absolute; width: 0; height: 0'
  filters.innerHTML = `<svg width="0" height="0">${clips.map((clip, i) => filter(`pass-${i}`, clip)).join('')}</svg>`
  style.textContent = clips
    .map(({ id }, i) => rule(`[data-clip-id="${CSS.escape(id)}"]:not([data-clip-id] *)`, `url(#pass-${i})`))
    .join('\n')
  document.body.append(filters)
  document.head.append(style)
}
