import type { CSSProperties } from 'react'
import { getOrMake } from '@/common/basics'
import { clipRectToCssInset } from '@/common/frame'
import { type ActiveClip, matteIdsOf, motionBlurAt, pictureGiversOf } from '@/common/timeline'
import { blendModeOf, plainBlendOf } from '@/ui/render/blend-modes'
import {
  boxStyle,
  type CutPainting,
  coversOf,
  moveStyle,
  paintCut,
  TransitionFilterDefs,
  TransitionOverlay,
  transitionFilterId,
  transitionStyle,
} from '@/ui/render/transitions'
import { BackgroundBlurCanvas, bgBlurOf } from '../layers/BackgroundBlurCanvas'
import { ClipLayer } from '../layers/ClipLayer'
import { MotionBlurFilterDefs, motionBlurFilterId } from '../layers/MotionBlur'
import type { Scene } from '../layers/scene'
import { clipLayerStyle, colourFilterOf, expressionOffsetsOf } from '../layers/style'
import type { FramePart } from '../media/wholeFrames'
import { spaceRooms } from '../space/rooms'
import { SpaceStage } from '../space/SpaceStage'
import { Blended } from './Blended'
import { growingFrom } from './growingFrom'
import { CutOut, type Matte } from './matte'
import { usePreviewScope, useRegistered } from './previewScope'

const blendOf = (clip: ActiveClip) => blendModeOf(clip.blendMode)

/** Nobody sees it, but its picture is on the way to the screen, which takes long on a busy machine. */
const FAINT = 0.004

function wrapperStyle({ clip, isHidden }: FramePart, scene: Scene, isMoved: boolean): CSSProperties {
  const isNext = isHidden && !clip.isComing && plainBlendOf(blendOf(clip)) !== null
  return {
    zIndex: clip.zIndex,
    visibility: isHidden && !isNext ? 'hidden' : undefined,
    opacity: scene.composited?.has(clip.layerKey) ? 0 : isNext ? FAINT : undefined,
    // What lies outside of the frame would come into it before its time.
    clipPath: clipRectToCssInset(clip.props, scene.width, scene.height) ?? (isMoved ? 'inset(0)' : undefined),
    filter: motionBlurAt(clip, scene) ? `url(#${motionBlurFilterId(clip)})` : undefined,
  }
}

/** What fills the frame around a picture has its colours, fades and is wiped with it, but stays in its place. */
function groundStyle(clip: ActiveClip, scene: Scene): CSSProperties {
  const { transform: _, ...style } = transitionStyle(clip)
  const filter = [colourFilterOf(clip), style.filter].filter(Boolean).join(' ')
  const { opacity } = clipLayerStyle(clip, scene, expressionOffsetsOf(clip, scene))
  return { ...style, opacity, filter: filter || undefined }
}

const GuideMark = () => (
  <div className="pointer-events-none absolute inset-0 z-50 border-2 border-accent/60 border-dashed" />
)

const NONE: never[] = []

interface LayerProps {
  entry: FramePart
  scene: Scene
  painting: CutPainting | null
  matte: Matte | undefined
}

function Layer({ entry, scene, painting, matte }: LayerProps) {
  const { elements, exportMode, isCopy: isInCopy } = usePreviewScope()
  const { clip } = entry
  const blur = bgBlurOf(clip)
  const register = useRegistered(elements.layerWrappers, clip.layerKey)
  const role = clip.movement?.role
  const move = role && painting?.[role]
  const attributes = (isCopy: boolean) =>
    isCopy || isInCopy
      ? { 'data-copy-of': clip.layerKey }
      : clip.standby
        ? { 'data-clip-id': clip.id, 'data-standby': 'true' }
        : { 'data-clip-id': clip.id, ref: register }
  // Always there, so that a transition's begin doesn't load the clip anew.
  return (
    <div
      className="pointer-events-none absolute inset-0"
      style={
        role && painting
          ? { ...moveStyle(painting, role, painting[role]), ...(move && growingFrom(clip, scene, move)) }
          : undefined
      }
    >
      <Blended
        name={clip.layerKey}
        scene={scene}
        blend={clip.movement ? 'normal' : blendOf(clip)}
        style={wrapperStyle(entry, scene, Boolean(move?.transform))}
        attributes={attributes}
      >
        <MotionBlurFilterDefs clip={clip} scene={scene} />
        <CutOut name={clip.layerKey} mattes={matte ? [matte] : NONE} scene={scene}>
          {blur && (
            <div className="absolute inset-0" style={groundStyle(clip, scene)}>
              <BackgroundBlurCanvas clip={clip} scene={scene} settings={blur} />
            </div>
          )}
          <ClipLayer clip={clip} scene={scene} />
          {!clip.crossfadeUnderlay && <TransitionOverlay clip={clip} fps={scene.fps} />}
        </CutOut>
        {!exportMode && clip.guideLayer && <GuideMark />}
      </Blended>
    </div>
  )
}

const trackBox = () => ({ 'data-track-box': '' })

interface TrackLayersProps {
  entries: readonly FramePart[]
  scene: Scene
  isLowest: boolean
  mattes: ReadonlyMap<string, Matte>
}

/** The clips of one track; a transition over a cut moves two of them at once. */
function TrackLayers({ entries, scene, isLowest, mattes }: TrackLayersProps) {
  const clip = entries.find(
    ({ clip, isHidden }) => clip.movement && !clip.crossfadeUnderlay && !isHidden,
  )?.clip
  const painting = clip ? paintCut(clip.movement!, scene, transitionFilterId(clip)) : null
  const isResized = scene.exportMode && scene.seen !== 1
  return (
    <Blended
      name={`track-${entries[0]!.clip.trackId}`}
      // What two clips become together is mixed with what lies below them.
      blend={painting && clip ? blendOf(clip) : 'normal'}
      scene={scene}
      style={
        painting && clip ? { ...boxStyle(painting, isLowest, isResized), zIndex: clip.zIndex } : undefined
      }
      attributes={trackBox}
    >
      <TransitionFilterDefs spec={painting?.filter} />
      {entries.map((entry) => (
        <Layer
          key={entry.clip.layerKey}
          entry={entry}
          scene={entry.among ? { ...scene, clips: entry.among } : scene}
          painting={entry.isHidden ? null : painting}
          matte={mattes.get(entry.clip.layerKey)}
        />
      ))}
      {painting &&
        coversOf(painting, isLowest).map((cover, i) => (
          <div key={i} data-paper="" className="absolute inset-0 z-10" style={cover} />
        ))}
    </Blended>
  )
}

/** Whether a clip is seen together with another one, which may be of a frame that has gone or is to come. */
const isBeside = (other: FramePart, { clip }: FramePart) =>
  clip.standby
    ? Boolean(other.clip.standby || !other.isHidden)
    : !other.clip.standby && Boolean(other.clip.isComing) === Boolean(clip.isComing)

/** Clips that nobody sees, but whose pictures the effects of others read. */
function readOnly(entries: readonly FramePart[]): FramePart[] {
  const shown = new Set(entries.map(({ clip }) => clip.layerKey))
  const givers = entries.flatMap(({ clip }) => {
    const ids = clip.beside ? pictureGiversOf(clip).flat() : []
    return (clip.beside ?? []).filter(({ id, layerKey }) => ids.includes(id) && !shown.has(layerKey))
  })
  // Clips that are on their way come last, with pictures of another time.
  const once = new Map(givers.toReversed().map((giver) => [giver.layerKey, giver]))
  return [...once.values()].map((giver) => ({ clip: { ...giver, isComing: true }, isHidden: true }))
}

interface LayerListProps {
  entries: readonly FramePart[]
  scene: Scene
  /** Nothing of the picture lies behind it, but other clips of a film may. */
  isOnClearGround?: boolean
}

/** The picture itself: one frame-sized layer for each visible clip, but none for those that only cut out others. */
export function LayerList({ entries: shownEntries, scene, isOnClearGround }: LayerListProps) {
  const entries = [...shownEntries, ...readOnly(shownEntries)]
  const matteOf = (entry: FramePart): Matte | undefined => {
    const { clip } = entry
    const ids = matteIdsOf(clip)
    const matte =
      ids.length > 0 && entries.find((other) => ids.includes(other.clip.id) && isBeside(other, entry))
    const cutter = matte ? matte.clip : !clip.isComing && clip.beside?.find(({ id }) => ids.includes(id))
    if (cutter) return { clips: [cutter], type: clip.trackMatteType!, isSeen: false }
    if (!clip.preserveTransparency) return undefined
    // It is only seen where there is a picture below it.
    const below = entries.filter((other) => other.clip.zIndex < clip.zIndex && isBeside(other, entry))
    return { clips: below.map((other) => other.clip), type: 'alpha', isSeen: true }
  }
  const mattes = new Map(
    entries.flatMap((entry) => {
      const matte = matteOf(entry)
      return matte ? [[entry.clip.layerKey, matte] as const] : []
    }),
  )
  const cutters = new Set(
    [...mattes.values()].flatMap(({ clips, isSeen }) =>
      isSeen ? [] : clips.map(({ layerKey }) => layerKey),
    ),
  )
  const tracks = new Map<string, FramePart[]>()
  for (const entry of entries)
    if (!cutters.has(entry.clip.layerKey)) getOrMake(tracks, entry.clip.trackId, () => []).push(entry)
  const shown = entries.flatMap(({ clip, isHidden }) =>
    isHidden || cutters.has(clip.layerKey) ? [] : [clip],
  )
  const lowest = Math.min(...shown.map(({ zIndex }) => zIndex))
  // What stands in a room is drawn there; its element only brings the picture.
  const rooms = spaceRooms(shown, scene)
  const inRooms = rooms.flatMap((clips) => clips.map(({ layerKey }) => layerKey))
  const flat =
    inRooms.length > 0 ? { ...scene, composited: new Set([...(scene.composited ?? []), ...inRooms]) } : scene
  const layers = [...tracks].map(([id, own]) => (
    <TrackLayers
      key={id}
      entries={own}
      scene={flat}
      isLowest={!isOnClearGround && own.some(({ clip }) => clip.zIndex === lowest)}
      mattes={mattes}
    />
  ))
  return (
    <>
      {layers}
      {rooms.map((clips) => (
        <SpaceStage key={clips[0]!.layerKey} clips={clips} scene={scene} />
      ))}
    </>
  )
}
