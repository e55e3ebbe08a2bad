import { filterValues } from '@/common/basics'
import { getEffectDefinition } from '@/common/effects'
import {
  clipPropertiesOf,
  type ExportTimelinePayload,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { isOnlyPlaced, withoutColours, withoutCuts } from '@/common/timeline'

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
    media.flatMap(({ id, name, type, url, width, height }) => {
      // Pages have H.264 in these files, which can't be seen through.
      if (type !== 'video' || !url?.endsWith('.mp4') || !width || !height) return []
      const size = { width, height }
      return [[id, { id: `shape-${id}`, name, type: 'image', ...size, url: shapeOf(size) }] as const]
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
