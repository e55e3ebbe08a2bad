// Edits by chance, for every change that a project knows.
import {
  clipEnd,
  type EditorState,
  type EffectInstance,
  type Keyframe,
  type MediaItem,
  ROOT_BIN_ID,
} from '@/common/project'
import { allClips } from '../ops/find'
import { type ActionPayload, type ActionType, actionWith, type EditorAction } from '../reducer/table'
import { clip, project, track } from '../testing'

/** Repeats itself for the same seed. */
export function chance(seed: number) {
  let state = seed
  const below = (limit: number) => {
    state = (state + 0x6d2b_79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 0x1_0000_0000) * limit)
  }
  return {
    below,
    one: <T>(list: readonly T[]): T => list[below(list.length)]!,
    /** Seconds, on a frame. */
    time: (limit: number) => below(limit * 30) / 30,
  }
}

export type Chance = ReturnType<typeof chance>

const medium = (id: string, type: MediaItem['type'], duration?: number): MediaItem => ({
  id,
  type,
  duration,
  name: id,
  path: `/media/${id}`,
  url: `local-media://${id}`,
  ...(type !== 'audio' && { width: 1920, height: 1080 }),
})

/** A film with what people have in one: a main track, layers above it, sounds, links, a nested composition. */
export function film(): EditorState {
  const video = (id: string, start: number, duration: number, mediaId = 'm') =>
    clip(id, start, duration, { mediaId, originalDuration: 60 })
  const inner = [track('comp-v', [video('inner', 0, 3), video('inner2', 4, 2)])]
  const state = project(
    [
      track('title', [clip('t', 1, 3, { type: 'text', mediaId: null, props: { text: 'Titel' } })], {
        type: 'text',
      }),
      track('v2', [video('x', 2, 3), video('y', 5, 2), video('z', 9, 4)]),
      track('t1', [video('a', 0, 4), video('b', 4, 5), video('c', 9, 3), video('d', 12, 6)]),
      track('a1', [
        clip('s', 0, 4, { type: 'audio' }),
        clip('music', 6, 10, { type: 'audio', mediaId: 'song' }),
      ]),
    ],
    {
      media: [medium('m', 'video', 60), medium('song', 'audio', 90), medium('photo', 'image')],
      linkedPairs: [{ id1: 'a', id2: 's', videoClipId: 'a', audioClipId: 's' }],
      markers: [{ id: 'mark', time: 3 }],
      projectDuration: 18,
    },
  )
  const nested = {
    id: 'comp',
    name: 'Innen',
    tracks: inner,
    duration: 6,
    frameRate: 30,
    resolution: { width: 1920, height: 1080 },
    backgroundColor: 'transparent',
  }
  return { ...state, compositions: [...state.compositions, nested] }
}

/** What an edit can name in a project. */
function thingsIn(state: EditorState, by: Chance) {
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
    newClip: () => clip(id('new'), time(30), 0.2 + time(6), { originalDuration: 60 }),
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

type Things = ReturnType<typeof thingsIn>

/** The payload that the editor would send, from its screens or the assistant. */
export const PAYLOADS: { [Type in ActionType]?: (things: Things) => ActionPayload<Type> } = {
  UPDATE_CLIP_AUDIO: ({ clipId, below }) => ({ clipId, audio: { volume: below(200) } }),
  SET_CLIP_GAIN: ({ clipId, below }) => ({ clipId, gain: below(200) }),
  UPDATE_AUDIO_KEYFRAME: ({ clipId, time }) => ({ clipId, property: 'volume', index: 0, time: time(5) }),
  DELETE_AUDIO_KEYFRAME: ({ clipId }) => ({ clipId, property: 'volume', index: 0 }),
  SET_ESSENTIAL_SOUND_TYPE: ({ clipId }) => ({ clipId, soundType: 'music' }),
  ADD_AUDIO_CROSSFADE: ({ clipId, next }) => ({
    clipId1: clipId,
    clipId2: next,
    duration: 0.5,
    type: 'constantPower',
  }),
  UPDATE_AUDIO_CROSSFADE: ({ clipId, found }) => ({
    clipId,
    ...(found.crossfadeIn && { crossfadeIn: { ...found.crossfadeIn, duration: 0.3 } }),
  }),
  REMOVE_AUDIO_CROSSFADE: ({ clipId }) => ({ clipId }),
  APPLY_AUDIO_DUCKING: ({ trackId }) => ({
    dialogTrackId: trackId,
    musicTrackId: 'a1',
    params: { duckAmount: -12, attack: 0.2, release: 0.4, holdTime: 0.1 },
  }),
  SET_TRACK_VOLUME: ({ trackId, below }) => ({ trackId, volume: below(200) }),
  SET_MASTER_VOLUME: ({ below }) => below(200),
  SET_LOUDNESS_TARGET: ({ below }) => ({ targetLUFS: -below(30) }),
  TOGGLE_AUTOMATION_LANE: ({ trackId }) => ({ trackId, param: 'volume' }),
  ADD_AUTOMATION_KEYFRAME: ({ trackId, time, below }) => ({
    trackId,
    param: 'volume',
    time: time(20),
    value: below(100),
  }),
  MOVE_AUTOMATION_KEYFRAME: ({ trackId, time }) => ({
    trackId,
    param: 'volume',
    index: 0,
    time: time(20),
    value: 7,
  }),
  DELETE_AUTOMATION_KEYFRAME: ({ trackId }) => ({ trackId, param: 'volume', index: 0 }),
  PASTE_ATTRIBUTES: () => ({
    attributes: {
      opacity: true,
      transform: true,
      audio: true,
      colorGrade: true,
      speed: true,
      keyframes: true,
    },
  }),
  ADD_CLIPS_BATCH: ({ one }) => ({
    mediaItems: [medium('m', 'video', 60), medium('song', 'audio', 90), medium('photo', 'image')],
    placement: one(['sequential', 'atPlayhead', 'atMarkers'] as const),
    transition: 'crossDissolve',
  }),
  MERGE_CLIPS: ({ clipId, next }) => ({ clipIds: [clipId, next] }),
  BATCH_REPLACE_TEXT: ({ one }) => ({ search: 't', replace: one(['T', 'u']) }),
  UPDATE_CAPTION: ({ clipId }) => ({ clipId, caption: { text: 'Neu' } }),
  ADD_CLIP_TO_TRACK: ({ trackId, newClip }) => ({ trackId, clip: newClip() }),
  ADD_CLIP: ({ trackId, newClip, one }) => ({ trackId: one([trackId, null]), clip: newClip() }),
  ADD_MEDIA_TO_TIMELINE: ({ mediaId }) => ({ mediaId }),
  ADD_PRECOMP_CLIP: ({ trackId, time }) => ({ trackId, compositionId: 'comp', start: time(20) }),
  ADD_TONE_CLIP: ({ time }) => ({ start: time(20) }),
  ADD_SOLID_LAYER: () => ({ color: '#123456' }),
  DUPLICATE_CLIP: ({ one, clipId }) => one([undefined, { clipId }]),
  PASTE_CLIPS: ({ time }) => ({ pasteTime: time(30) }),
  REPLACE_CLIP_SOURCE: ({ clipId }) => ({ clipId, newMediaId: 'm', newUrl: 'local-media://m' }),
  EXTRACT_AUDIO_FROM_CLIP: ({ clipId }) => ({ clipId }),
  APPLY_COLOR_MATCH: ({ clipId, below }) => ({
    clipId,
    adjustments: { exposure: below(9), contrast: 1, saturation: 2, temperature: 3 },
  }),
  APPLY_LUT: ({ clipId, below }) => ({
    clipId,
    lutFilename: 'a.cube',
    lutIntensity: below(100),
    lutTable: { size: 2, codes: `AA${below(9)}=` },
  }),
  PASTE_COLOR_GRADE: () => undefined,
  SET_HSL_QUALIFIER: ({ clipId, below }) => ({ clipId, qualifier: { width: below(9) } }),
  SAMPLE_HSL_QUALIFIER_COLOR: ({ clipId, below }) => ({ clipId, h: below(360), s: 1, l: 1 }),
  APPLY_TRACKING_DATA: ({ clipId, keyframes }) => ({
    targetClipId: clipId,
    keyframeData: { posX: keyframes, posY: keyframes },
  }),
  SET_STABILIZATION: ({ clipId }) => ({
    clipId,
    stabilization: { status: 'applied', corrections: [], cropRect: null },
  }),
  CREATE_COMPOSITION: ({ id }) => ({ id: id('comp'), name: 'Neu' }),
  RENAME_COMPOSITION: ({ compositionId, id }) => ({ compositionId, name: id('Name') }),
  DELETE_COMPOSITION: ({ compositionId }) => ({ compositionId }),
  SET_ACTIVE_COMPOSITION: ({ compositionId }) => ({ compositionId }),
  CLOSE_COMPOSITION_TAB: ({ compositionId }) => ({ compositionId }),
  OPEN_PRECOMP: ({ compositionId }) => ({ compositionId }),
  CLOSE_PRECOMP: () => undefined,
  FLATTEN_COMPOSITION: ({ clipId }) => ({ clipId }),
  SPLIT_CLIP: ({ clipId, found, time }) => ({ clipId, splitTime: found.start + time(6) }),
  SPLIT_ALL_AT_TIME: ({ time }) => ({ time: time(20) }),
  DELETE_CLIP: ({ clipId, one }) => ({ clipId, forceRipple: one([undefined, true, false]) }),
  DELETE_SELECTED_CLIPS: ({ clipIds, one }) => ({ clipIds, forceRipple: one([undefined, true, false]) }),
  LIFT_RANGE: ({ time }) => ({ inTime: time(10), outTime: 10 + time(6) }),
  EXTRACT_RANGE: ({ time }) => ({ inTime: time(10), outTime: 10 + time(6) }),
  HEAL_THROUGH_EDIT: ({ clipId, next }) => ({ leftClipId: clipId, rightClipId: next }),
  FREEZE_FRAME: ({ clipId, found, time }) => ({ clipId, freezeTime: found.start + time(3), duration: 2 }),
  ADD_EFFECT_INSTANCE: ({ clipId, effect }) => ({ clipId, effectInstance: effect() }),
  UPDATE_EFFECT_INSTANCE: ({ clipId, instanceId, below }) => ({
    clipId,
    instanceId,
    updates: { params: { radius: below(99) } },
  }),
  REMOVE_EFFECT_INSTANCE: ({ clipId, instanceId }) => ({ clipId, instanceId }),
  UPDATE_LOOK_PARAMS: ({ clipId, below }) => ({ clipId, params: { amount: below(100) } }),
  TOGGLE_EFFECT: ({ clipId, instanceId }) => ({ clipId, instanceId }),
  REORDER_EFFECTS: ({ clipId, found }) => ({
    clipId,
    instanceIds: (found.effectInstances ?? []).map((each) => each.instanceId).reverse(),
  }),
  APPLY_EFFECT_STACK: ({ clipId, effect }) => ({ clipId, effectInstances: [effect(), effect()] }),
  ADD_EFFECT_TO_CLIP: ({ clipId, id }) => ({ clipId, effect: { id: id('fx'), type: 'blur' } }),
  ADD_EFFECT_KEYFRAME: ({ clipId, instanceId, keyframe }) => ({
    clipId,
    instanceId,
    paramName: 'radius',
    keyframe: keyframe(),
  }),
  REMOVE_EFFECT_KEYFRAME: ({ clipId, instanceId, time }) => ({
    clipId,
    instanceId,
    paramName: 'radius',
    time: time(4),
  }),
  SAVE_EFFECT_PRESET: ({ effect }) => ({ name: 'Meiner', effectInstances: [effect()] }),
  LOAD_EFFECT_PRESET: ({ clipId, presetId }) => ({ clipId, presetId }),
  DELETE_EFFECT_PRESET: ({ presetId }) => ({ presetId }),
  ADD_TRANSITION: ({ clipId, next, one }) => ({
    clipAId: clipId,
    clipBId: next,
    transition: one([null, { type: 'crossfade', duration: 0.5 }]),
  }),
  ADD_TRANSITION_TO_CLIP: ({ clipId }) => ({ clipId, transition: { type: 'crossfade' } }),
  TOGGLE_SNAP: () => undefined,
  TOGGLE_RIPPLE: () => undefined,
  TOGGLE_AUTO_KEYFRAME: () => undefined,
  TOGGLE_COMP_FRAME_BLENDING: () => undefined,
  SET_PROJECT_NAME: ({ id }) => id('Film'),
  SET_SOLO_EDIT_CLIP: ({ clipId }) => clipId,
  SET_LINEAR_LIGHT: ({ below }) => below(2) === 1,
  SET_TIMELINE_COLOR_PIPELINE: ({ one }) => one(['sdr', 'hdr']) as never,
  SET_ENVIRONMENT_MAP: () => undefined as never,
  SET_PRIMARY_CAPTION_LANGUAGE: ({ one }) => one(['de', 'en']),
  SET_HDR_SETTINGS: () => undefined as never,
  GFX_COMMAND: ({ id }) => ({ id: 'comp.new', params: { name: id('Grafik') } }),
  IMPORT_PSD_LAYERS: () => ({
    layers: [{ name: 'Himmel', dataUrl: 'data:,', x: 0, y: 0, width: 100, height: 50 }],
    compositionWidth: 200,
    compositionHeight: 100,
  }),
  IMPORT_MOGRT: ({ newClip }) => ({ clips: [newClip()], exposedProperties: [{ label: 'Text' }] }),
  ADD_KEYFRAME: ({ clipId, property, keyframe }) => ({ clipId, property, keyframe: keyframe(), fps: 30 }),
  REMOVE_KEYFRAME: ({ clipId, property, found }) => ({
    clipId,
    property,
    time: found.keyframes?.[property]?.[0]?.time ?? 0,
  }),
  MOVE_KEYFRAME: ({ clipId, property, time }) => ({ clipId, property, keyframeIndex: 0, newTime: time(4) }),
  SET_KEYFRAME_VALUE: ({ clipId, property, below }) => ({
    clipId,
    property,
    keyframeIndex: 0,
    value: below(100),
  }),
  SET_KEYFRAME_EASING: ({ clipId, property }) => ({ clipId, property, keyframeIndex: 0, easing: 'bezier' }),
  UPDATE_KEYFRAME_EASING: ({ clipId, property }) => ({ clipId, property, keyframeIndex: 0, easing: 'hold' }),
  UPDATE_KEYFRAME_TIME: ({ clipId, property, time }) => ({
    clipId,
    property,
    keyframeIndex: 0,
    time: time(4),
  }),
  SET_KEYFRAMES: ({ clipId, property, keyframes }) => ({ clipId, property, keyframes }),
  REVERSE_KEYFRAMES: ({ clipId, property }) => ({ clipId, property }),
  SMOOTH_KEYFRAMES: ({ clipId, property, keyframes }) => ({ clipId, property, smoothedKeyframes: keyframes }),
  SET_ROVING_KEYFRAMES: ({ clipId, property, time }) => ({
    clipId,
    property,
    newTimes: [time(2), 2 + time(2)],
  }),
  AUDIO_TO_KEYFRAMES: ({ clipId, property, keyframes }) => ({ clipId, property, keyframes }),
  UPDATE_CLIP_KEYFRAMES: ({ clipId, keyframes }) => ({ clipId, keyframes: { posX: keyframes } }),
  ADD_SOURCE_TEXT_KEYFRAME: ({ clipId, time }) => ({ clipId, time: time(3), value: 'Anders' }),
  SET_TIME_REMAP: ({ clipId }) => ({ clipId, enabled: true, keyframes: [{ time: 0, value: 1 }] }),
  SET_EXPRESSION: ({ clipId, one }) => ({
    clipId,
    propertyName: 'rotation',
    expression: one([null, { type: 'wiggle' }]),
  }),
  UPDATE_CLIP_ANIMATION: ({ clipId, below }) => ({
    clipId,
    animation: { in: { presetId: 'fade', durationMs: below(900) } },
  }),
  APPLY_MOTION_SKETCH: ({ clipId, found }) => ({
    clipId,
    samples: [0, 0.5, 1].map((time) => ({
      time: found.start + time,
      posX: time * 99,
      posY: time * time * 50,
    })),
  }),
  SET_FRAME_BLENDING: ({ clipId, one }) => ({ clipId, mode: one(['off', 'frame-mix'] as const) }),
  APPLY_TEXT_STYLE_PRESET: ({ clipId }) => ({ clipId, presetId: 'p', styleProps: { color: '#ffffff' } }),
  ADD_MARKER: ({ time }) => ({ time: time(20) }),
  UPDATE_MARKER: ({ markerId, time }) => ({ markerId, updates: { time: time(20) } }),
  SET_MARKER_CATEGORY: ({ markerId }) => ({ markerId, category: 'chapter' }),
  REMOVE_MARKER: ({ markerId }) => ({ markerId }),
  DELETE_MARKER: ({ markerId }) => ({ markerId }),
  CLEAR_ALL_MARKERS: () => undefined,
  ADD_CLIP_MARKER: ({ clipId, time }) => ({ clipId, time: time(3) }),
  UPDATE_CLIP_MARKER: ({ clipId, clipMarkerId, id }) => ({ clipId, markerId: clipMarkerId, label: id('x') }),
  REMOVE_CLIP_MARKER: ({ clipId, clipMarkerId }) => ({ clipId, markerId: clipMarkerId }),
  ADD_BEZIER_MASK: ({ clipId, mask }) => ({ clipId, mask }),
  UPDATE_BEZIER_MASK: ({ clipId, maskId, below }) => ({ clipId, maskId, updates: { feather: below(20) } }),
  REMOVE_BEZIER_MASK: ({ clipId, maskId }) => ({ clipId, maskId }),
  UPDATE_BEZIER_MASK_VERTEX: ({ clipId, maskId, below }) => ({
    clipId,
    maskId,
    vertexIndex: 0,
    updates: { x: below(100) },
  }),
  REMOVE_BEZIER_MASK_VERTEX: ({ clipId, maskId }) => ({ clipId, maskId, vertexIndex: 0 }),
  SET_BEZIER_MASK_KEYFRAME: ({ clipId, maskId, time, vertices }) => ({
    clipId,
    maskId,
    time: time(3),
    vertices,
  }),
  LINK_MASK_TO_TRACKER: ({ clipId, maskId }) => ({ clipId, maskId }),
  SET_ROTO_MASK: ({ clipId, mask }) => ({ clipId, mask: { ...mask, id: 'roto-1' } }),
  ADD_PAINT_STROKE: ({ clipId, vertices }) => ({
    clipId,
    stroke: {
      frame: 3,
      tool: 'brush',
      points: vertices,
      brush: { size: 3, hardness: 50, opacity: 100, flow: 100, color: '#ff0000' },
    },
  }),
  CLEAR_PAINT_STROKES: ({ clipId }) => ({ clipId }),
  ADD_PUPPET_PIN: ({ clipId, below }) => ({ clipId, pin: { type: 'deform', x: below(100), y: 5 } }),
  MOVE_PUPPET_PIN: ({ clipId, pinId, below }) => ({ clipId, pinId, x: below(100), y: below(100) }),
  REMOVE_PUPPET_PIN: ({ clipId, pinId }) => ({ clipId, pinId }),
  UPDATE_PUPPET_PIN: ({ clipId, pinId, below }) => ({ clipId, pinId, updates: { stiffness: below(100) } }),
  SET_RESPONSIVE_PIN: ({ clipId }) => ({ clipId, pin: 'top' }),
  SET_GUIDE_LAYER: ({ clipId, below }) => ({ clipId, guideLayer: below(2) === 1 }),
  TOGGLE_GUIDE_LAYER: ({ clipId }) => ({ clipId }),
  SET_PRESERVE_TRANSPARENCY: ({ clipId, below }) => ({ clipId, enabled: below(2) === 1 }),
  TOGGLE_CONTINUOUSLY_RASTERIZE: ({ clipId }) => ({ clipId }),
  CREATE_BIN: ({ binId }) => ({ name: 'Ordner', parentId: binId }),
  RENAME_BIN: ({ binId, id }) => ({ binId, name: id('Ordner') }),
  DELETE_BIN: ({ binId }) => ({ binId }),
  MOVE_MEDIA_TO_BIN: ({ mediaId, binId }) => ({ mediaId, binId }),
  CREATE_SMART_BIN: ({ id }) => ({ id: id('smart') }),
  UPDATE_SMART_BIN: ({ smartBinId, id }) => ({ id: smartBinId, name: id('Klug') }),
  DELETE_SMART_BIN: ({ smartBinId }) => smartBinId,
  ADD_MEDIA: ({ id }) => medium(id('medium'), 'video', 12),
  REMOVE_MEDIA: ({ mediaId }) => mediaId,
  RELINK_MEDIA: ({ mediaId, id }) => ({ mediaId, newPath: `/media/${id('file')}` }),
  UPDATE_SUBCLIP: ({ mediaId, time }) => ({ subclipId: mediaId, inPoint: time(3), outPoint: 3 + time(3) }),
  DELETE_SUBCLIP: ({ mediaId }) => ({ subclipId: mediaId }),
  EXPOSE_ESSENTIAL_GRAPHIC: ({ clipId }) => ({
    clipId,
    propertyPath: 'props.text',
    label: 'Text',
    type: 'text',
  }),
  MOVE_CLIP: ({ clipId, time, one, anyClip }) => ({
    clipId,
    newStart: time(25),
    beforeClipId: one([undefined, undefined, null, anyClip()]),
  }),
  NUDGE_CLIPS: ({ clipIds, one }) => ({ clipIds, by: one([-1, -1 / 30, 1 / 30, 1]) }),
  MOVE_CLIP_BETWEEN_TRACKS: ({ clipId, laneId, time }) => ({
    clipId,
    targetTrackId: laneId,
    newStart: time(25),
  }),
  INSERT_TRACK_AND_MOVE_CLIP: ({ clipId, newTrack, time }) => ({
    clipId,
    newTrack: newTrack(),
    insertIndex: 0,
    newStart: time(25),
  }),
  CREATE_MULTICAM_SEQUENCE: ({ clipIds }) => ({ clipIds }),
  START_MULTICAM_RECORDING: () => undefined,
  RECORD_MULTICAM_CUT: ({ time }) => ({ splitTime: time(9), newMediaId: 'm', trackId: null }),
  SET_MULTICAM_CROSSFADE_SETTINGS: ({ below }) => ({ frames: below(20) }),
  FLATTEN_MULTICAM: ({ compositionId }) => ({ compositionId }),
  PRECOMPOSE_CLIPS: ({ clipIds, id }) => ({ clipIds, name: id('Komposition') }),
  RESTORE_FULL_STATE: () => film(),
  SET_CANVAS_SETTINGS: ({ one }) =>
    one([{ backgroundColor: '#112233' }, { width: 1080, height: 1920 }, { fps: 25 }]),
  REMOVE_BACKGROUND_LAYER: ({ layerId }) => ({ id: layerId }),
  SET_PROJECT_NOTES: ({ id }) => id('Notiz'),
  ADD_TO_EXPORT_QUEUE: ({ id }) => ({ id: id('job') }),
  UPDATE_CLIP_PROPS: ({ clipId, property, below }) => ({ clipId, property, value: below(200) }),
  UPDATE_CLIP_PROPS_BATCH: ({ clipId, below, time }) => ({
    clipId,
    props: { posX: below(99), scale: below(200) },
    currentTime: time(20),
  }),
  UPDATE_CLIP_REVERSED: ({ clipId, below }) => ({ clipId, isReversed: below(2) === 1 }),
  SET_CLIP_LABEL_COLOR: ({ clipId, one }) => ({ clipId, color: one([null, '#ff8800']) }),
  SET_PARENT_CLIP: ({ clipId, anyClip, one }) => ({ clipId, parentClipId: one([null, anyClip()]) }),
  TOGGLE_CLIP_VISIBILITY: ({ clipId }) => ({ clipId }),
  TOGGLE_CLIP_SHY: ({ clipId }) => ({ clipId }),
  TOGGLE_CLIP_SOLO: ({ clipId }) => ({ clipId }),
  ALIGN_CLIPS: ({ clipIds, one }) => ({
    clipIds,
    alignType: one(['left', 'centerV', 'distributeH'] as const),
  }),
  SET_WORK_AREA: ({ time }) => ({ workAreaIn: time(5), workAreaOut: 5 + time(9) }),
  TOGGLE_WORK_AREA: () => undefined,
  REPLACE_WITH_RENDER: ({ clipId }) => ({ clipId, mediaId: 'm', format: 'mp4' }),
  RESTORE_RENDERED_CLIP: ({ clipId }) => ({ clipId }),
  GROUP_CLIPS: ({ clipIds }) => ({ clipIds }),
  UNGROUP_CLIPS: ({ clipIds }) => ({ clipIds }),
  LINK_CLIPS: ({ clipId, anyClip }) => ({ clipId1: clipId, clipId2: anyClip() }),
  UNLINK_CLIPS: ({ clipId }) => ({ clipId }),
  SET_SOURCE_IN: ({ mediaId, time }) => ({ mediaId, time: time(9) }),
  SET_SOURCE_OUT: ({ mediaId, time }) => ({ mediaId, time: time(9) }),
  INSERT_FROM_SOURCE: ({ mediaId, time }) => ({ mediaId, targetTime: time(20) }),
  OVERWRITE_FROM_SOURCE: ({ mediaId, time }) => ({ mediaId, targetTime: time(20) }),
  PANCAKE_INSERT_CLIP: ({ trackId, time }) => ({
    sourceCompId: 'comp',
    sourceClipId: 'inner',
    targetTrackId: trackId,
    targetTime: time(20),
  }),
  PANCAKE_OVERWRITE_CLIP: ({ trackId, time }) => ({
    sourceCompId: 'comp',
    sourceClipId: 'inner',
    targetTrackId: trackId,
    targetTime: time(20),
  }),
  UPDATE_CLIP_SPEED: ({ clipId, one }) => ({
    clipId,
    speed: one([
      ...[0.5, 1, 2, 4].map((rate) => ({ mode: 'standard' as const, rate })),
      ...['hero', 'flash-in'].map((type) => ({ mode: 'effect' as const, effect: { type } })),
    ]),
  }),
  UPDATE_SPEED_TRANSITION: ({ clipId }) => ({ clipId, transition: { effectId: 'blur' } }),
  ADD_TRACK: ({ newTrack }) => ({ track: newTrack() }),
  DELETE_TRACK: ({ trackId }) => ({ trackId }),
  CLEAR_TRACK: ({ trackId }) => ({ trackId }),
  UPDATE_TRACK: ({ trackId, below }) => ({ trackId, updates: { locked: below(4) === 1 } }),
  BATCH_UPDATE_TRACKS: ({ trackId, below }) => ({ updates: { [trackId]: { hidden: below(2) === 1 } } }),
  REORDER_TRACKS: ({ below }) => ({ fromIndex: below(4), toIndex: below(4) }),
  SET_AUDIO_TRACK_TYPE: ({ trackId }) => ({ trackId, audioTrackType: 'mono' }),
  SET_TRACK_ARMED: ({ trackId, below }) => ({ trackId, armed: below(2) === 1 }),
  TOGGLE_MUTE: ({ trackId }) => ({ trackId }),
  TOGGLE_SOLO: ({ trackId }) => ({ trackId }),
  SET_TRACK_TARGET: ({ trackId, one }) => ({ type: one(['video', 'audio']), trackId }),
  TRIM_CLIP: ({ clipId, longest, one, time }) =>
    one([
      { clipId, newDuration: Math.max(0.1, time(longest)) },
      { clipId, delta: time(4) - 2 },
    ]),
  TRIM_CLIP_LEFT: ({ clipId, time }) => ({ clipId, delta: time(4) - 2 }),
  TRIM_CLIP_FULL: ({ clipId, found, longest, time }) => {
    const newDuration = Math.max(0.1, time(longest))
    return {
      clipId,
      newStart: found.start,
      newDuration,
      newInPoint: 1,
      newOutPoint: 1 + newDuration,
    }
  },
  RIPPLE_TRIM_CLIP: ({ clipId, time }) => {
    const newDuration = 0.1 + time(6)
    return { clipId, newDuration, newInPoint: 1, newOutPoint: 1 + newDuration }
  },
  RIPPLE_TRIM_START: ({ clipId, time }) => {
    const newDuration = 0.1 + time(6)
    return { clipId, newDuration, newInPoint: 1, newOutPoint: 1 + newDuration }
  },
  ROLL_EDIT: ({ clipId, next, time }) => ({ leftClipId: clipId, rightClipId: next, delta: time(4) - 2 }),
  SLIP_CLIP: ({ clipId, time }) => ({ clipId, slipAmount: time(8) - 4 }),
  SLIDE_CLIP: ({ clipId, time }) => ({ clipId, slideAmount: time(8) - 4 }),
  EXTEND_EDIT: ({ clipId, one }) => ({ clipId, direction: one(['left', 'right'] as const) }),
  TOGGLE_AUDIO_SCRUB: () => undefined,
  APPLY_REMOTE_OPERATION: ({ clipId, below }) => ({
    type: 'UPDATE_CLIP_PROPS',
    payload: { clipId, property: 'opacity', value: below(100) },
  }),
}

const TYPES = Object.keys(PAYLOADS) as ActionType[]

/** An edit that is possible in the state, of the given type or any. */
export function anyEdit(state: EditorState, by: Chance, type = by.one(TYPES)): EditorAction {
  const payload = PAYLOADS[type] as (things: Things) => unknown
  return actionWith(type, payload(thingsIn(state, by)))
}
