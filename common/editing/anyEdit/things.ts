import { clipEnd, type EditorState, type EffectInstance, type Keyframe, ROOT_BIN_ID } from '@/common/project'
import { allClips } from '../ops/find'
import type { ActionPayload, ActionType } from '../reducer/table'
import { clip, track } from '../testing'
import type { Chance } from './chance'
import { MEDIA, shown } from './film'

/** What an edit can name in a project. */
export function thingsIn(state: EditorState, by: Chance) {
  const { below, one, time } = by
  const clips = allClips(state.tracks)
  const found = one(clips) ?? clip('none', 0, 1)
  const home = state.tracks.find((each) => each.clips.includes(found)) ?? track('none', [])
  const id = (kind: string) => `${kind}${below(1e9)}`
  const anyClip = () => one(clips)?.id ?? 'none'
  const keyframe = (): Keyframe => ({ time: time(4), value: below(100), easing: 'linear' })
  const byTime = (a: Keyframe, b: Keyframe) => a.time - b.time
  const effect = (): EffectInstance => ({
    instanceId: id('fx'),
    effectId: 'blur',
    name: 'Unschärfe',
    enabled: true,
    params: { radius: below(50) },
    keyframes: {},
  })
  const vertices = [1, 2, 3].map(() => ({ x: below(100), y: below(100) }))
  const clipId = found.id
  return {
    ...by,
    id,
    found,
    home,
    clipId,
    anyClip,
    keyframe,
    effect,
    vertices,
    time,
    clipIds: [...new Set([clipId, anyClip(), anyClip()])],
    next: home.clips.find((other) => Math.abs(other.start - clipEnd(found)) < 0.01)?.id ?? 'none',
    trackId: one(state.tracks)?.id ?? 'none',
    mediaId: one(state.media)?.id ?? 'none',
    compositionId: one(state.compositions).id,
    property: one(['posX', 'scale', 'opacity']),
    keyframes: [keyframe(), keyframe()].sort(byTime),
    newClip: () => shown(one(MEDIA), id('new'), time(30), 0.2 + time(6)),
    newTrack: () => track(id(home.type), [], { type: home.type }),
    /** Another track of the clip's kind. */
    laneId: one(state.tracks.filter(({ type }) => type === home.type))?.id ?? 'none',
    instanceId: found.effectInstances?.[0]?.instanceId ?? 'none',
    mask: { id: id('mask'), name: 'Maske', vertices },
    maskId: found.bezierMasks?.[0]?.id ?? 'none',
    pinId: found.puppetPins?.[0]?.id ?? 'none',
    markerId: one(state.markers)?.id ?? 'none',
    clipMarkerId: found.markers?.[0]?.id ?? 'none',
    binId: one(state.mediaBins)?.id ?? ROOT_BIN_ID,
    smartBinId: state.smartBins[0]?.id ?? 'none',
    layerId: state.backgroundLayers[0]?.id ?? 'none',
    presetId: state.effectPresets[0]?.id ?? 'none',
    /** As far as the next clip lets it. */
    longest: Math.min(
      40,
      ...home.clips.filter((other) => other.start > found.start).map((other) => other.start - found.start),
    ),
  }
}

export type Things = ReturnType<typeof thingsIn>

/** The payload that the editor would send, from its screens or the assistant. */
export type Payloads = { [Type in ActionType]?: (things: Things) => ActionPayload<Type> }
