import { clamp } from '@/common/basics'
import { interpolateKeyframes } from '@/common/easing'
import { keyframeValueAt } from '@/common/keyframes'
import { clipTimeOf, storedNumber } from '@/common/layout'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { type ExpressionContext, type ExpressionLayer, expressionOffsets } from '@/ui/render/expressions'
import type { Scene } from '../scene'

/** Keyed parameters as they stand now: a control can be animated. */
const effectsNow = ({ effectInstances, timelineClipTime, clipTime }: ActiveClip) =>
  effectInstances?.map((effect) => {
    const keyed = Object.entries(effect.keyframes ?? {}).filter(([, list]) => list.length > 0)
    if (!keyed.length) return effect
    const time = timelineClipTime ?? clipTime
    const now = keyed.map(([name, list]) => [name, interpolateKeyframes(list, effect.params?.[name], time)])
    return { ...effect, params: { ...effect.params, ...Object.fromEntries(now) } }
  })

function layerRecord(clip: ActiveClip, scene: Scene, index?: number): ExpressionLayer {
  const { id, title, name, props, keyframes, start, duration, mediaItem } = clip
  return {
    id,
    name: title ?? name,
    props,
    keyframes,
    effectInstances: effectsNow(clip),
    start,
    duration,
    index,
    sourceWidth: mediaItem?.width || Number(props?.width) || scene.width,
    sourceHeight: mediaItem?.height || Number(props?.height) || scene.height,
  }
}

/**
 * Clips that expressions name and that aren't in the picture now, the nearest first: they are read as they were at the
 * edge.
 */
function absentFor(clip: ActiveClip, { tracks }: Scene, present: readonly ActiveClip[]): ActiveClip[] {
  const code = JSON.stringify(clip.props?.expressions ?? {})
  if (!/layer\(/.test(code)) return []
  const isThere = new Set(present.map(({ id }) => id))
  const now = clip.start + clipTimeOf(clip)
  const away = ({ start, duration }: TimelineClip) => Math.max(start - now, now - start - duration)
  const isNamed = ({ id, title }: TimelineClip) => code.includes(id) || Boolean(title && code.includes(title))
  return tracks
    .flatMap(({ clips }) => clips.filter((other) => !isThere.has(other.id) && isNamed(other)))
    .toSorted((a, b) => away(a) - away(b))
    .map((other) => {
      const edge = clamp(now - other.start, 0, other.duration)
      return { ...other, clipTime: edge, timelineClipTime: edge } as ActiveClip
    })
}

/** What a clip's expressions can read: itself, the clips beside it, markers, compositions and the sound. */
export function expressionContext(clip: ActiveClip, scene: Scene): ExpressionContext {
  const index = scene.clips.findIndex(({ layerKey }) => layerKey === clip.layerKey)
  let layers: ExpressionLayer[] | undefined
  return {
    thisLayer: layerRecord(clip, scene, Math.max(0, index)),
    // Read only by custom code, so the records are made when it asks, once for all that it reads.
    comp: {
      get layers() {
        if (layers) return layers
        const present = [...scene.clips, ...(clip.beside ?? [])]
        layers = [...present, ...absentFor(clip, scene, present)].map((other, i) =>
          layerRecord(other, scene, i),
        )
        return layers
      },
      markers: scene.markers,
      width: scene.width,
      height: scene.height,
      frameDuration: 1 / scene.fps,
    },
    fps: scene.fps,
    audioLevels: scene.sound?.audioLevels,
    frequencyData: scene.sound?.frequencyData,
    valueAtTime: (property, time) =>
      Number(keyframeValueAt(clip.keyframes, property, time, clip.props?.[property] ?? 0)) || 0,
    get allCompositions() {
      return scene.compositions.map(({ id, name, resolution, duration, tracks }) => ({
        id,
        name,
        width: resolution?.width,
        height: resolution?.height,
        duration,
        layers: tracks.flatMap(({ clips }) => clips),
      }))
    },
  }
}

const NONE = Object.freeze({})

/** What a clip's expressions add to its properties now. */
export function expressionOffsetsOf(clip: ActiveClip, scene: Scene): Record<string, number> {
  const expressions = clip.props?.expressions
  if (!expressions || !Object.keys(expressions).length) return NONE
  return expressionOffsets(
    expressions,
    clipTimeOf(clip),
    clip.duration || 10,
    (property) => storedNumber(clip, property),
    expressionContext(clip, scene),
  )
}
